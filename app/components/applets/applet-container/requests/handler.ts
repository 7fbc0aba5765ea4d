import type {
  PageMessageType,
  PagePayload,
  RequestPayload,
  RequestType,
} from '../../../../services/applet/messages.ts';
import type { AppletSwitch } from '../../../../services/socket/subjects/applets.ts';
import type AppletContainer from '../index.gts';

type Soon<Value> = Value | Promise<Value>;

/** The page only hears whether it worked. */
interface Doing<Payload> {
  /** The applet may ask only while all of these are on. */
  needs?: AppletSwitch[];
  answer?: undefined;
  /** A failure, or false, tells the page that it didn't work. */
  run: (container: AppletContainer, payload: Payload) => Soon<boolean | void>;
}

/** The page gets a message with what it has asked for. */
interface Telling<Payload, Answer extends PageMessageType> {
  needs?: AppletSwitch[];
  answer: Answer;
  run: (container: AppletContainer, payload: Payload) => Soon<PagePayload<Answer> | false>;
  /** The answer while a switch is off. Mostly there is none. */
  refusal?: PagePayload<Answer>;
}

type AnyTelling<Payload> = { [Answer in PageMessageType]: Telling<Payload, Answer> }[PageMessageType];

/** How the client answers each request. */
export type Handlers = {
  [Type in RequestType]: Doing<RequestPayload<Type>> | AnyTelling<RequestPayload<Type>>;
};
export type SomeHandlers = Partial<Handlers>;
