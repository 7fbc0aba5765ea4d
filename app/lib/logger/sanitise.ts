/** What a log may say: secrets are blotted out by the name of their key, long texts are cut, repeats are marked. */
import { getOwner } from '@ember/owner';
import { isPlainRecord } from '../util/isPlainRecord.ts';

const LONGEST_TEXT = 1000;
const SENSITIVE = /email|token|password|username/;
const NAMES_A_PERSON = /token|email/;
const REPEAT = 'CIRCULAR';

type Entries = Record<string, unknown>;

const isText = (value: unknown) => typeof value === 'string';
export const shorten = (text: string) => (text.length > LONGEST_TEXT ? 'TRUNCATED' : text);

interface Place {
  /** The records and lists around the value: one that stands inside itself would never end. */
  around: object[];
  /** Everything below a list of secrets, or below request headers, is a secret too. */
  secret: boolean;
}

export function sanitise(value: unknown, { around, secret }: Place = { around: [], secret: false }): unknown {
  if (typeof value === 'string') return secret ? 'REDACTED' : shorten(value);
  if (typeof value !== 'object' || value === null) return value;
  if (around.includes(value)) return REPEAT;

  const inside = { around: [...around, value], secret };
  if (Array.isArray(value)) return value.map((element) => sanitise(element, inside));
  if (isPlainRecord(value)) return sanitiseRecord(value, inside);
  return sanitiseInstance(value, inside);
}

function sanitiseRecord(record: Entries, place: Place): Entries {
  const person = Object.keys(record).some((key) => NAMES_A_PERSON.test(key));
  const entries = Object.entries(record).map(([key, value]) => {
    const sensitive = SENSITIVE.test(key.toLowerCase()) || (person && key === 'name');
    const secret =
      place.secret || key.toLowerCase() === 'headers' || (sensitive && (isText(value) || Array.isArray(value)));
    return [key, sanitise(value, { ...place, secret })];
  });
  return Object.fromEntries(entries) as Entries;
}

const hasJsonForm = (instance: object): instance is { toJSON(): unknown } =>
  'toJSON' in instance && typeof instance.toJSON === 'function';

/** Errors and other instances leave as the JSON that a reader of the log would get of them. */
function sanitiseInstance(instance: object, place: Place): unknown {
  // A service or a record leads to the whole client, and a failed request brings the store with it.
  if (getOwner(instance)) return `[${instance.constructor.name}]`;
  try {
    const form = hasJsonForm(instance) ? instance.toJSON() : { ...instance };
    if (!isPlainRecord(form)) return sanitise(form, place);
    const clean = sanitiseRecord(form, place);
    // Without their whole message and stack errors would be of no use; what the browser refuses has only a name.
    if (instance instanceof Error) {
      const { name, message, stack } = instance;
      Object.assign(clean, { name, message, stack });
    }
    return clean;
  } catch {
    return `[${instance.constructor.name}]`;
  }
}
