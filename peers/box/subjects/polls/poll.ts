import type { Device, Fields } from '../../types.ts';

const SECOND = 1000;

export interface Question {
  type: string;
  label?: string;
  answers: { correct?: boolean; emoji_id?: string; label?: string }[];
  /** In seconds. */
  time_limit: number | null;
}

interface Response {
  /** The place of the chosen answer, or the typed text. */
  answer: number | string;
  label: string | null;
  responded_at: string;
}

interface Responder {
  name: string;
  joined_at: string;
  responses: Response[];
}

interface Picture {
  screens: number[];
  secure_url: string;
  url: string;
}

/** With the name, because all guests of a room may have the same code. */
const keyOf = ({ name, userId, userType }: Device) => `${userType} ${userId} ${name}`;

const now = () => new Date().toISOString();

/** One question to the room, with everybody's answer. */
export class Poll {
  screenshots: Picture[] = [];

  #startedAt = Date.now();
  /** By person, not by device: who reloads the page stays the same participant. */
  #responders = new Map<string, Responder>();

  constructor(
    private starter: Device,
    private questions: Question[],
    private templateId: unknown = null,
  ) {}

  get question() {
    return this.questions[0];
  }

  /** Students are asked. Returns whether this one is new. */
  ask(device: Device) {
    const key = keyOf(device);
    if (device.presenter || this.#responders.has(key)) return false;
    this.#responders.set(key, { joined_at: now(), name: device.name, responses: [] });
    return true;
  }

  /** Returns whether this was an answer to the question. The last one of a person counts. */
  respond(device: Device, { answer, label }: Fields) {
    const responder = this.#responders.get(keyOf(device));
    const { answers = [], type } = this.question ?? {};
    const isChoice = typeof answer === 'number' && answer in answers;
    const isText = type === 'free_form' && typeof label === 'string';
    if (!responder || !(isChoice || isText)) return false;
    const given = isText ? { answer: label, label } : { answer: Number(answer), label: null };
    responder.responses = [{ ...given, responded_at: now() }];
    return true;
  }

  /** What everybody may know. */
  toJSON() {
    const { starter, templateId } = this;
    return {
      started_at: new Date(this.#startedAt).toISOString(),
      template_id: templateId,
      user_id: starter.userId,
      user_type: starter.userType,
    };
  }

  /** Only who has started the poll sees the answers, on any device. */
  recordFor({ userId, userType }: Device) {
    const { questions, screenshots, starter } = this;
    if (userId !== starter.userId || userType !== starter.userType) return this.toJSON();
    return { ...this.toJSON(), questions, responders: [...this.#responders.values()], screenshots };
  }

  questionFor({ presenter }: Device) {
    const { question } = this;
    if (!question || presenter) return null;
    const passed = (Date.now() - this.#startedAt) / SECOND;
    const time_remaining = question.time_limit === null ? null : Math.max(0, question.time_limit - passed);
    return { ...question, time_remaining };
  }
}
