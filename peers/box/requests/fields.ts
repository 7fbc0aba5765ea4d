/*
 * Compares the fields of a request with a table that gives, by request name, the fields that must
 * be there and those that may, each with its kind. The first field that is missing, unknown or of
 * the wrong kind ends the check with a Refusal that names it. Only kinds are compared here, not
 * ranges or permitted words. A request that has no entry, such as set_config, passes unchecked.
 */
import { Refusal, type Fields } from '../types.ts';

type Kind = 'boolean' | 'list' | 'number' | 'record' | 'string';
type Kinds = Record<string, Kind>;

const DISPLAY: Kinds = { display_id: 'string' };
const VERSION: Kinds = { version: 'number' };
const SCREENS: Kinds = { screens: 'list' };
/**
 * For requests answered by setting(), timeout counts minutes: 5 holds the value for 300 seconds.
 */
const UNTIL: Kinds = { timeout: 'number', version: 'number' };

const ARRIVAL: Kinds = {
  features: 'list',
  platform: 'string',
  room_code: 'string',
  session_id: 'string',
  stream: 'string',
  token: 'string',
};
const PROOF: Kinds = { challenge: 'string', client_id: 'string', identity: 'record' };

/** What each request must hold, and what it may hold besides. */
const REQUESTS: Record<string, [must: Kinds, may?: Kinds]> = {
  handshake: [
    { ...ARRIVAL, email: 'string' },
    { ...PROOF, issue_room_code_token: 'boolean', room_code_token: 'string' },
  ],
  handshake_guest: [
    { ...ARRIVAL, code: 'string' },
    { ...PROOF, name: 'string' },
  ],

  display_none: [VERSION, SCREENS],
  display_stream: [
    { ...VERSION, id: 'string' },
    { ...SCREENS, hidden: 'boolean', mute: 'boolean', source: 'string', stream: 'string' },
  ],
  display_widget: [{ config: 'record' }, SCREENS],

  get_screenshot: [
    { ...VERSION, delay: 'number' },
    { ...DISPLAY, screen: 'number' },
  ],
  set_mute: [{ ...DISPLAY, mute: 'boolean' }],
  set_privacy_mode: [{ ...DISPLAY, ...VERSION, privacy_mode: 'boolean' }],
  set_stream_source: [{ ...DISPLAY, source: 'string' }],
  set_volume: [{ ...DISPLAY, volume: 'number' }],
  stream_freeze: [{ ...DISPLAY, delay: 'number', freeze: 'boolean' }],
  stream_hibernate: [DISPLAY],
  stream_hide: [{ ...DISPLAY, hidden: 'boolean' }],
  stream_move: [{ ...DISPLAY, destination_slot: 'number' }],
  stream_network_stats: [{ ...DISPLAY, stats: 'record' }],
  stream_smoothness: [{ ...DISPLAY, smoothness: 'number' }],
  stream_stats_subscribe: [DISPLAY],
  stream_stats_unsubscribe: [DISPLAY],
  webrtc_message: [{ ...DISPLAY, data: 'record' }],

  control_cancel: [{}, { id: 'string' }],
  control_grant: [{ ...VERSION, id: 'string' }, SCREENS],
  control_request: [{}],
  control_revoke: [VERSION, SCREENS],
  get_list: [{}],
  kick: [{}, { id: 'string' }],
  set_access_mode: [{ access_mode: 'string' }, UNTIL],
  set_chain_echo: [{ chain_echo: 'boolean' }, UNTIL],
  set_link: [{ link: 'string' }],
  set_message: [{ message: 'string' }],
  set_quadrants: [{ quadrants: 'boolean' }, UNTIL],
  set_room_mute: [{ room_mute: 'boolean' }, UNTIL],
  set_signage_disable: [{ signage_disable: 'boolean' }, UNTIL],
  timer_adjust: [{ adjust_ms: 'number' }],
  timer_hide: [{}],
  timer_pause: [{}],
  timer_position: [{ position: 'string' }],
  timer_reset: [{ duration_ms: 'number', position: 'string' }],
  timer_show: [{}],
  timer_start: [{}],
};

/**
 * Arrays come first because typeof calls them objects too. Null ends up as 'object', which is no
 * Kind, so it never matches a field.
 */
function kindOf(value: unknown) {
  if (Array.isArray(value)) return 'list';
  return typeof value === 'object' && value ? 'record' : typeof value;
}

/** A slip of the client's is refused, and told, however well one could guess what was meant. */
export function checkFields(name: string, { request_id: _, ...data }: Fields) {
  // With request_id taken out of data, it isn't reported as an unknown field.
  const [must, may] = REQUESTS[name] ?? [];
  if (!must) return;
  const known: Kinds = { ...must, ...may };
  // The keys of must are included so that a missing field is found: its kind is 'undefined'. An
  // unknown field has no entry in known and fails as well, while an absent optional field isn't
  // visited. For set_mute, { display_id: 'a', mute: 1 } gives "mute: boolean expected", and an
  // extra field x gives "x: nothing expected".
  const wrong = Object.keys({ ...must, ...data }).find((key) => kindOf(data[key]) !== known[key]);
  if (wrong) throw new Refusal('parameters', { remark: `${wrong}: ${known[wrong] ?? 'nothing'} expected` });
}
