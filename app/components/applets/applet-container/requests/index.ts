import type { AppletMessage } from '../../../../services/applet/envelope.ts';
import { envelope } from '../../../../services/applet/index.ts';
import { appletMessageOutP, REQUESTS, type RequestType } from '../../../../services/applet/messages.ts';
import type { AppletSwitch } from '../../../../services/socket/subjects/applets.ts';
import type AppletContainer from '../index.gts';
import { forLog } from '../log-summary.ts';
import control from './control.ts';
import device from './device.ts';
import pictures from './pictures.ts';
import room from './room.ts';
import sharing from './sharing.ts';
import storage from './storage.ts';
import timer from './timer.ts';
import view from './view.ts';
import type { Handlers } from './handler.ts';

const HANDLERS: Handlers = { ...control, ...device, ...pictures, ...room, ...sharing, ...storage, ...timer, ...view };

interface Request extends AppletMessage {
  type: RequestType;
}

const isRequest = (message: AppletMessage): message is Request => Object.hasOwn(REQUESTS, message.type);

/**
 * Returns the message of an applet if the client answers such requests. Returns null if the message must go on to the
 * box. This includes requests with a wrong payload.
 */
export const readRequest = (message: AppletMessage) =>
  isRequest(message) && appletMessageOutP(message).success ? message : null;

interface AnyHandler {
  needs?: AppletSwitch[];
  refusal?: unknown;
  run: (container: AppletContainer, payload: never) => unknown;
}

async function outcomeOf(container: AppletContainer, request: Request) {
  const { logger } = container;
  const { payload, type } = request;
  const { needs = [], refusal = false, run }: AnyHandler = HANDLERS[type];
  if (!needs.every(container.may)) {
    logger.warn(`got ${type} message but applet not permitted to do so`, forLog(request));
    return refusal;
  }
  try {
    return await run(container, payload as never);
  } catch (error) {
    logger.info(`${type} of the applet failed`, { error });
    return false;
  }
}

/** Carries out a request, if the applet may make it. Returns the content of the acknowledgement. */
export async function carryOut(container: AppletContainer, request: Request) {
  const outcome = await outcomeOf(container, request);
  const { answer } = HANDLERS[request.type];
  const success = outcome !== false;
  return { response: success && answer ? envelope(answer, outcome) : undefined, success };
}
