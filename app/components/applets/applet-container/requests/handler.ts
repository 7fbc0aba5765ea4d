import type {
  PageMessageType,
  PagePayload,
  RequestPayload,
  RequestType,
} from '../../../../services/applet/messages.ts';
import type { AppletSwitch } from '../../../../services/socket/subjects/applets.ts';
import type AppletContainer from '../index.gts';

type Soon<Value> = Value | Promise<Value>;

/**
 * Handles an applet's request to do something, such as to open a link. The applet only learns whether this has worked.
 */
interface Doing<Payload> {
  /** The box reports a list of switches for each applet. This request needs an applet with all of these switches on. */
  needs?: AppletSwitch[];
  answer?: undefined;
  /** If this function fails or returns false, the page learns that the request hasn't worked. */
  run: (container: AppletContainer, payload: Payload) => Soon<boolean | void>;
}

/** Handles a request to which the page gets an answer with data, such as the user's name. */
interface Telling<Payload, Answer extends PageMessageType> {
  needs?: AppletSwitch[];
  answer: Answer;
  run: (container: AppletContainer, payload: Payload) => Soon<PagePayload<Answer> | false>;
  /**
   * The answer to the applet's page if the applet isn't allowed to make this request. Without a `refusal`, the page
   * only learns that the request hasn't worked.
   */
  refusal?: PagePayload<Answer>;
}

type AnyTelling<Payload> = { [Answer in PageMessageType]: Telling<Payload, Answer> }[PageMessageType];

/** How the client answers each request of an applet, which is the web page of a third party. */
export type Handlers = {
  [Type in RequestType]: Doing<RequestPayload<Type>> | AnyTelling<RequestPayload<Type>>;
};
export type SomeHandlers = Partial<Handlers>;
