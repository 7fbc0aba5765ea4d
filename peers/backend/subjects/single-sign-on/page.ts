import { page as plainPage } from '../../reply.ts';

interface Options {
  title: string;
  /** The type of the answer, by which the client recognises it. */
  message: string;
  choices?: { label: string; data: object }[];
  /** An answer that the page sends at once, without a choice. */
  answer?: object;
  /** Set when the client waits in another program. It gets the answer by a link. */
  isExternal?: boolean;
}

/** Escapes "<", so that the JSON can stand inside a script element. */
const json = (value: unknown) => JSON.stringify(value).replaceAll('<', '\\u003c');

const text = (value: string) => value.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/**
 * A page of an identity provider. The shells read the answer from `duruMessage`, or ask for it with "saml-init". In a
 * browser the client has opened the page, which sends the answer to its `opener`.
 */
export const page = ({ title, message, choices = [], answer, isExternal = false }: Options) =>
  plainPage(
    text(title),
    choices.map(({ label }, index) => `<p><button data-choice="${index}">${text(label)}</button></p>`).join('') +
      `<script>
        const choices = ${json(choices.map(({ data }) => data))};
        let client;
        const send = () => duruMessage && client?.postMessage(duruMessage, '*');
        var duruMessage;
        function answer(data) {
          if (${isExternal}) return location.assign('duru://sso_login?payload=' + encodeURIComponent(JSON.stringify(data)));
          duruMessage = { message: ${json(message)}, data };
          opener?.postMessage(duruMessage, '*');
          send();
          if (opener) close();
        }
        addEventListener('message', ({ data, source }) => {
          if (data?.message !== 'saml-init') return;
          client = source;
          send();
        });
        addEventListener('click', ({ target }) => {
          if (target.dataset?.choice) answer(choices[target.dataset.choice]);
        });
        ${answer ? `answer(${json(answer)});` : ''}
      </script>`,
  );
