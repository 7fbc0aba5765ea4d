/*
 * Turns short rows into full accounts. `account` fills in defaults, then lays the row's
 * differences over them, so a row names only what is special about its user. `accounts` does this
 * for the rows here, while other subjects call `account` for users of their own. Everything is
 * derived from the row and the id, so ids and tokens are the same after each reset.
 */
import { crc32 } from 'node:zlib';
import { PASSWORD } from '../../password.ts';
import type { Account } from './index.ts';

interface More {
  confirmed?: boolean;
  /** The ids of the user's favourite rooms. */
  favourites?: string[];
}

type Row = [name: string, email: string, organisation: string, differences?: object, more?: More];

const presenter = { is_presenter: true };

/**
 * The position of a row decides its id and token, so new rows belong at the end; one inserted
 * further up would shift all that follow.
 */
const ROWS: Row[] = [
  [
    'Amira Stone',
    'amira@harbourview.example',
    '1',
    { ...presenter, is_admin: true, is_emergency_authorised: true, member_room_group_ids: [{ id: '4' }] },
    { favourites: ['1'] },
  ],
  ['Ben Okafor', 'ben@harbourview.example', '1'],
  ['Cora Lindt', 'cora@harbourview.example', '1'],
  ['Dana Whitlock', 'dana@harbourview.example', '1', { ...presenter, eula: null }],
  ['Emil Sand', 'emil@harbourview.example', '1', presenter, { confirmed: false }],
  ['Farah Quist', 'farah@harbourview.example', '1', { ...presenter, is_technician: true }],
  ['Goran Vey', 'goran@stonefield.example', '2', presenter],
  ['Hana Birk', 'hana@larch.example', '3', { ...presenter, is_admin: true }],
  ['Ines Calder', 'ines@stonefield.example', '2'],
  ['Jonah Reed', 'jonah@stonefield.example', '2', { ...presenter, is_admin: true }],
  ['Kaya Thorn', 'kaya@larch.example', '3', presenter],
  ['Lorenz Mai', 'lorenz@lindenhof.example', '17', { ...presenter, is_admin: true }, { favourites: ['25'] }],
  ['Mika Thorsen', 'mika@harbourview.example', '1', { ...presenter, is_internal: true }],
];

/** Creates an account. Other subjects call this without an id, which is then made from the e-mail address. */
export const account = ([name, email, organisation_id, differences, more]: Row, id = crc32(email)): Account => ({
  organisation_id,
  password: PASSWORD,
  confirmed: more?.confirmed ?? true,
  favourites: new Set(more?.favourites),
  links: new Map(),
  user: {
    id: String(id),
    name,
    email,
    auth_token: `token-${id}`,
    eula: '2026-01-05T08:00:00Z',
    is_presenter: false,
    is_admin: false,
    is_emergency_authorised: false,
    is_announcer: false,
    is_technician: false,
    is_internal: false,
    classroom_stream_viewer: false,
    default_room_id: null,
    member_room_group_ids: [],
    current_locations: [],
    has_org_wide_membership: true,
    connect_to_sync_client_service: true,
    client_pwa_version: null,
    ...differences,
  },
});

/**
 * Amira gets id 100 and the token "token-100", Mika as the thirteenth gets 112. `State.nextId`
 * starts above 100,000, so records created later don't collide with these. Each call makes new
 * `Set` and `Map` objects, so favourites and links don't survive a reset.
 */
export const accounts = () => ROWS.map((row, index) => account(row, 100 + index));
