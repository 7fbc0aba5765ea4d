import { changedP, fieldsP, stringP, textP, unknownP, type Validated, wordsP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { maybeP } from '../../../lib/validation/tolerant.ts';
import { field, keptField, message } from '../subject.ts';

const sharedLinkP = fieldsP({ id: maybeP(textP), link: maybeP(stringP), name: maybeP(wordsP()) });
type SharedLink = Validated<typeof sharedLinkP>;

/** The client cuts a message that somebody has shared with the class to this many letters and lines. */
const MOST_LETTERS = 20_000;
const MOST_LINES = 1000;
const sharedMessageP = fieldsP({
  id: maybeP(textP),
  message: maybeP(wordsP(MOST_LETTERS, MOST_LINES)),
  name: maybeP(wordsP()),
});
type SharedMessage = Validated<typeof sharedMessageP>;

/** Reads a shared link in its older form, which is only the address. An empty text means that there is no link. */
const plainLinkP = changedP(stringP, (link) => (link ? { id: null, link, name: null } : null));

type MaybeText = string | null | undefined;

export interface Events {
  content_shared: [kind: 'link' | 'message', name: MaybeText, id: MaybeText];
}

/**
 * The link and the message that are shared with the class. When the box first sends them after a connect, the user
 * isn't notified, because they were shared before.
 */
export const state = {
  sharedLinkv1: { key: 'link', shape: plainLinkP, empty: null },
  sharedLinkv2: {
    key: 'link_v2',
    shape: sharedLinkP,
    empty: null,
    changed: (socket: SocketService, before: SharedLink | null) => {
      const { sharedLinkv2: link } = socket;
      socket.linkNotifyCount += 1;
      if (link && link.link !== before?.link && socket.linkNotifyCount > 1) {
        socket.trigger('content_shared', 'link', link.name, link.id);
      }
    },
  },
  linkNotifyCount: field(0),
  sharedMessage: {
    key: 'message',
    shape: sharedMessageP,
    empty: null,
    changed: (socket: SocketService, before: SharedMessage | null) => {
      const { isOriginalMessage, sharedMessage } = socket;
      socket.isOriginalMessage = false;
      if (sharedMessage && sharedMessage.message !== before?.message && !isOriginalMessage) {
        socket.trigger('content_shared', 'message', sharedMessage.name, sharedMessage.id);
      }
    },
  },
  isOriginalMessage: field(true),
  /**
   * The message that the user is writing to everybody in the room. The text is kept when a lost connection or
   * an alarm closes the dialog for it.
   */
  typedMessage: keptField(''),
};

export const roomForgotten = (socket: SocketService) => void (socket.typedMessage = '');

export const getters = {
  sharedLink: (socket: SocketService) => socket.sharedLinkv2 ?? socket.sharedLinkv1,
};

/** An empty text removes the shared link or message. */
export const methods = {
  sendLink: (socket: SocketService, link: string) => socket.request('set_link', { link }),
  sendMessage: (socket: SocketService, text: string) => socket.request('set_message', { message: text }),
};

export const messages = {
  /** This message only goes to the log. The shared link itself comes with the `state` message. */
  link: message(unknownP, () => {}),
};
