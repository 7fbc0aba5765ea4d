import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import { tryParseJson } from '../../../../../lib/util/tryParseJson.ts';
import { objectP, stringP } from '../../../../../lib/validation/index.ts';
import type { EmergencySyncPayload } from '../../../../sync/messages.ts';
import type PlatformService from '../../../index.ts';
import type { AlertWindow } from '../../index.ts';

/**
 * The client and the page that shows an alert share a storage. The page reads the alert from the first key there. When
 * the user acknowledges it, the page writes its id and the time to the second.
 */
const PAYLOAD = 'emergency_payload';
const ANSWER = 'emergency_ack';
const answerP = objectP({ id: stringP });
/** While an alert is open, its window is brought back to the front this often. */
const REFOCUS_MS = 500;

export function createAlertWindow({ alert, on, texts }: PackagedAppApi, platform: PlatformService): AlertWindow {
  const { logger } = platform;
  const report = (error: unknown) => logger.error('the alert window failed', { error });
  /** The alert that the user must see now. */
  let shown: EmergencySyncPayload | null = null;
  let view: 'none' | 'opening' | 'open' = 'none';
  let timer: number | undefined;

  const cover = () => void alert.cover().catch(report);

  async function open() {
    view = 'opening';
    try {
      await alert.open();
    } catch (error) {
      view = 'none';
      return report(error);
    }
    view = 'open';
    // The alert may have ended while the window was opening.
    if (!shown) return alert.close().catch(report);
    clearInterval(timer);
    timer = window.setInterval(cover, REFOCUS_MS);
    cover();
  }

  function hide() {
    shown = null;
    clearInterval(timer);
    texts.remove(PAYLOAD).catch(report);
    // The window can also be open since before a reload of this page.
    if (view !== 'opening') alert.close().catch(report);
  }

  on('alert.changed', cover);
  on('alert.closed', () => {
    view = 'none';
    clearInterval(timer);
    if (!shown) return;
    logger.info('the alert was closed without an answer, and opens again');
    void open();
  });

  return {
    show: (payload) => {
      shown = payload;
      logger.info('showing an alert', { id: payload.id });
      texts.write(PAYLOAD, JSON.stringify(payload)).catch(report);
      if (view === 'none') void open();
      if (view === 'open') cover();
    },
    hide,
    onAcknowledged: (handle) => {
      const take = (text: string | null) => {
        if (text === null) return;
        texts.remove(ANSWER).catch(report);
        const answer = answerP(tryParseJson(text));
        if (answer.success) handle(answer.value.id);
      };
      on('stored', ({ key, text }) => {
        if (key === ANSWER) take(text);
      });
      // The user may have pressed while this page was loading.
      texts.read(ANSWER).then(take).catch(report);
    },
  };
}
