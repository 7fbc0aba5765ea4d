import type { Device, Fields } from '../../types.ts';

const SECOND_MS = 1000;

export interface Question {
  type: string;
  label?: string;
  answers: { correct?: boolean; emoji_id?: string; label?: string }[];
  /** The time for an answer in seconds. Null when there is no limit. */
  time_limit: number | null;
}

interface Response {
  /** The index of the chosen answer, or the typed text. */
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

/** Identifies a person. The key includes the name, because all guests of a room may have the same code. */
const keyOf = ({ name, userId, userType }: Device) => `${userType} ${userId} ${name}`;

const now = () => new Date().toISOString();

/** One question to the class, with all answers. */
export class Poll {
  screenshots: Picture[] = [];

  #startedAt = Date.now();
  /** The students by person, not by device: after a reload of the page, a student is still the same participant. */
  #responders = new Map<string, Responder>();

  constructor(
    private starter: Device,
    private questions: Question[],
    private templateId: unknown = null,
  ) {}

  get question() {
    return this.questions[0];
  }

  /** Adds a student to the poll. Returns false for presenters, and for students who take part already. */
  ask(device: Device) {
    const key = keyOf(device);
    if (device.presenter || this.#responders.has(key)) return false;
    this.#responders.set(key, { joined_at: now(), name: device.name, responses: [] });
    return true;
  }

  /** Stores a student's answer, in place of an earlier one. Returns false when it doesn't fit the question. */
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

  /** The part of the poll that everybody may see. */
  toJSON() {
    const { starter, templateId } = this;
    return {
      started_at: new Date(this.#startedAt).toISOString(),
      template_id: templateId,
      user_id: starter.userId,
      user_type: starter.userType,
    };
  }

  /** Only the user who has started the poll sees the answers, on all devices of this user. */
  recordFor({ userId, userType }: Device) {
    const { questions, screenshots, starter } = this;
    if (userId !== starter.userId || userType !== starter.userType) return this.toJSON();
    return { ...this.toJSON(), questions, responders: [...this.#responders.values()], screenshots };
  }

  questionFor({ presenter }: Device) {
    const { question } = this;
    if (!question || presenter) return null;
    const passed = (Date.now() - this.#startedAt) / SECOND_MS;
    const time_remaining = question.time_limit === null ? null : Math.max(0, question.time_limit - passed);
    return { ...question, time_remaining };
  }
}
