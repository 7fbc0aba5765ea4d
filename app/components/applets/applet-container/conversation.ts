import { baseAppletMessageP, type AppletMessage } from '../../../services/applet/envelope.ts';
import { envelope } from '../../../services/applet/index.ts';
import {
  boxAckP,
  pageAckP,
  type Ack,
  type PageMessageType,
  type PagePayload,
} from '../../../services/applet/messages.ts';
import type AppletContainer from './index.gts';
import { forLog } from './log-summary.ts';
import { carryOut, readRequest } from './requests/index.ts';

const TIMEOUT_MS = 30_000;

/**
 * Carries messages between an applet (a third party's web page that runs in the client), the client and the room's box.
 * The client answers some of the page's messages itself, and passes the others on to the box.
 */
export default class Conversation {
  /** The functions that take the page's acknowledgements, by the id of the client's message. */
  #awaited = new Map<string, (ack: Ack | null) => void>();

  constructor(private container: AppletContainer) {}

  send = (message: AppletMessage) => {
    const { logger, page } = this.container;
    const { type } = message;
    if (page?.send(message)) logger.debug('sending message to applet', { type });
    else logger.warn('failed to send message to applet: iframe not ready', { type });
  };

  tell<Type extends PageMessageType>(type: Type, payload: PagePayload<Type>) {
    this.send(envelope(type, payload));
  }

  /** Sends a message to the page. Resolves with null if the page doesn't acknowledge it in time. */
  sendAndExpect = (message: AppletMessage, patience = TIMEOUT_MS) => {
    this.send(message);
    if (!this.container.page) return Promise.resolve(null);
    return new Promise<Ack | null>((resolve) => {
      const { message_id } = message;
      const timer = setTimeout(() => this.#awaited.get(message_id)?.(null), patience);
      this.#awaited.set(message_id, (ack) => {
        clearTimeout(timer);
        this.#awaited.delete(message_id);
        resolve(ack);
      });
    });
  };

  end() {
    for (const resolve of this.#awaited.values()) resolve(null);
  }

  receive = (data: unknown) => {
    if (this.#awaited.size > 0) {
      const ack = pageAckP(data);
      if (ack.success) this.#awaited.get(ack.value.for_message_id)?.(ack.value);
    }
    const message = baseAppletMessageP(data);
    if (message.success) void this.handle(message.value);
  };

  private async handle(message: AppletMessage) {
    const { container } = this;
    container.logger.info('handling message from applet iframe:', forLog(message));
    container.handlePageSpeaks();
    const request = readRequest(message);
    const ack = request ? await carryOut(container, request) : await this.relay(message);
    container.page?.send({ for_message_id: message.message_id, source: 'duru-client', ...ack });
  }

  /**
   * Sends a message to the box, and returns the box's acknowledgement for the page. Without a valid acknowledgement,
   * the page learns that the message has failed.
   */
  private async relay(message: AppletMessage) {
    const { isRunning, logger, socket } = this.container;
    if (!isRunning) {
      logger.warn("box applet isn't ready, applet message unsuccessful");
      return { success: false };
    }
    const reply = await socket.sendAppletMessage(message).catch(() => null);
    if (!reply) return { success: false };
    const ack = boxAckP(reply);
    if (ack.success) return ack.value;
    logger.warn('box returned invalid AppletMessageAck', { error: ack.error.display(), reply });
    return { success: false };
  }

  receiveFromBox = ({ message }: { message: AppletMessage }) => {
    this.container.logger.info('handling applet message from box:', forLog(message));
    this.send(message);
  };
}
