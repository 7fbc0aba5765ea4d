import { getOwner } from '@ember/owner';
import { isPlainRecord } from '../util/isPlainRecord.ts';

const LONGEST_TEXT = 1000;
const LONGEST_LIST = 200;
/** The values of these keys are secrets. With the code of a guest or a room, anybody could get in. */
const SENSITIVE = /email|token|password|username|^(room_|presenter_)?code$/;
/**
 * All texts below these keys are secrets. Network settings contain the keys of Wi-Fi networks, and responses contain
 * what students have written to their teacher.
 */
const WHOLLY_SENSITIVE = /^(headers|network_settings|responses)$|password/;
/**
 * A record with a key that matches this pattern is about a person, so its `name` is a secret. Boxes send such records
 * for each student who enters the room, and with students' answers, shares, links and messages.
 */
const NAMES_A_PERSON = /token|email|^(user_id|responses|presenter|link|message)$/;
/** In a record with a key that matches this pattern, `user_id` can be an email address or a guest's code. */
const KNOWN_BY_ADDRESS = /^name$|^user_type$/;

type Entries = Record<string, unknown>;

const isText = (value: unknown) => typeof value === 'string';
export const shorten = (text: string) => (text.length > LONGEST_TEXT ? 'TRUNCATED' : text);
export const shortenList = (list: unknown[]) =>
  list.length > LONGEST_LIST ? [...list.slice(0, LONGEST_LIST), 'TRUNCATED'] : list;

interface Place {
  /** The records and lists that contain the value. They show when a record contains itself. */
  around: object[];
  /** True when the value is below the key of a secret. */
  secret: boolean;
}

/** Prepares a value for a log that is stored or sent: replaces secrets and long texts, and shortens long lists. */
export function sanitise(value: unknown, { around, secret }: Place = { around: [], secret: false }): unknown {
  if (typeof value === 'string') return secret ? 'REDACTED' : shorten(value);
  if (typeof value !== 'object' || value === null) return value;
  if (around.includes(value)) return 'CIRCULAR';

  const inside = { around: [...around, value], secret };
  if (Array.isArray(value)) return shortenList(value).map((element) => sanitise(element, inside));
  if (isPlainRecord(value)) return sanitiseRecord(value, inside);
  return sanitiseInstance(value, inside);
}

function sanitiseRecord(record: Entries, place: Place): Entries {
  const keys = Object.keys(record);
  const person = keys.some((key) => NAMES_A_PERSON.test(key));
  const knownByAddress = keys.some((key) => KNOWN_BY_ADDRESS.test(key));
  const entries = Object.entries(record).map(([key, value]) => {
    const name = key.toLowerCase();
    const personal = (person && key === 'name') || (knownByAddress && key === 'user_id');
    const sensitive = SENSITIVE.test(name) || personal;
    const secret =
      place.secret || WHOLLY_SENSITIVE.test(name) || (sensitive && (isText(value) || Array.isArray(value)));
    return [key, sanitise(value, { ...place, secret })];
  });
  return Object.fromEntries(entries) as Entries;
}

const hasJsonForm = (instance: object): instance is { toJSON(): unknown } =>
  'toJSON' in instance && typeof instance.toJSON === 'function';

/** Most instances of classes, such as errors, are logged in their JSON form, or otherwise with their own fields. */
function sanitiseInstance(instance: object, place: Place): unknown {
  // Log only the class name of services and of the store's records, because each of them refers to many others.
  if (getOwner(instance)) return `[${instance.constructor.name}]`;
  try {
    const form = hasJsonForm(instance) ? instance.toJSON() : { ...instance };
    if (!isPlainRecord(form)) return sanitise(form, place);
    const clean = sanitiseRecord(form, place);
    // Long texts were shortened above, but support needs an error's whole message and stack. The JSON form of most
    // errors also lacks their `name`.
    if (instance instanceof Error) {
      const { name, message, stack } = instance;
      Object.assign(clean, { name, message, stack });
    }
    return clean;
  } catch {
    return `[${instance.constructor.name}]`;
  }
}
