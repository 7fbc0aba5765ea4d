/*
 * Builds the full organisation records from compact rows. Each record is laid down in layers: the
 * common values, then SWITCHES, then the row's own differences, and a later layer wins. Every call
 * creates new records, but the video configurations inside them are shared objects, so replace
 * such a value instead of changing it in place.
 */
import type { Organisation } from './index.ts';
import { SWITCHES } from './switches.ts';
import { BACKEND_DEFAULTS, VIDEO_CONFIG } from './video-config.ts';

/**
 * The fourth part names just the settings that depart from the common ones. For Larch & Lantern
 * Studios, market becomes 'corporate' and selected_locales becomes null.
 */
type Row = [name: string, subdomain: string, authType: string, differences?: Partial<Organisation>];

/**
 * Only the first three schools and Lindenhof have rooms. The others fill the list of schools, and some have users for
 * single sign-on.
 */
const ROWS: Row[] = [
  ['Harbourview School', 'harbourview', 'duru'],
  ['Stonefield Academy', 'stonefield', 'ldap', { video_config: BACKEND_DEFAULTS }],
  ['Larch & Lantern Studios', 'larch', 'duru', { market: 'corporate', selected_locales: null }],
  ['Ashdown Primary School', 'ashdown', 'google'],
  ['Birchwood College', 'birchwood', 'classlink'],
  ['Brightwater Institute', 'brightwater', 'saml'],
  ['Cedar Hill School', 'cedarhill', 'clever'],
  ['Cedar Vale School', 'cedarvale', 'clever'],
  ['Dovecote Nursery', 'dovecote', 'mylogin'],
  ['Eastmere High School', 'eastmere', 'duru'],
  ['Fernhill Grammar School', 'fernhill', 'duru'],
  ['Glenrock Community College', 'glenrock', 'duru'],
  ['Hazelbrook School', 'hazelbrook', 'duru'],
  ['Inverlay Academy', 'inverlay', 'ldap'],
  ['Juniper Lane School', 'juniper', 'duru'],
  ['Kestrel Park College', 'kestrel', 'duru'],
  ['Lindenhof-Gymnasium', 'lindenhof', 'duru', { country: 'DE', default_locale: 'de-DE' }],
  ['Millrace Technical College', 'millrace', 'google'],
  ['Northgate Sixth Form', 'northgate', 'duru'],
  ['Oakhaven School', 'oakhaven', 'duru'],
  ['Pinecrest Academy', 'pinecrest', 'duru'],
  ['Quarry Bank School', 'quarrybank', 'duru'],
  ['Riverside Language School', 'riverside', 'duru'],
];

/**
 * The id is the row's position, counted from 1: Harbourview School gets '1' and
 * Lindenhof-Gymnasium '17'. The seeds of rooms and messages refer to organisations by these ids,
 * so a row put in before others would hand their rooms and messages to different schools. The
 * merge is shallow: a row with its own video_config replaces the whole configuration, not single
 * entries of it.
 */
export const organisations = (): Organisation[] =>
  ROWS.map(([name, subdomain, auth_type, differences], index) => ({
    id: String(index + 1),
    name,
    subdomain,
    auth_type,
    market: 'education',
    country: 'GB',
    auth_app_externally: subdomain === 'brightwater',
    auto_update_level: 'recommended',
    asknicely_min_share_seconds: 60,
    chain_box_limit: 10,
    clickview_integration_level: null,
    clickview_origin_web: null,
    default_locale: null,
    selected_locales: ['en-GB', 'en-US', 'de-DE', 'fr-FR', 'pt-PT'],
    locales: [],
    hide_room_list: false,
    integrations: '',
    short_names: subdomain,
    announcements_config: { duration_min: 60, duration_max: 900, duration_step: 60, rotation_interval: 15 },
    live_broadcast_config: { frame_rate: '30', quality: 'medium' },
    video_config: VIDEO_CONFIG,
    ...SWITCHES,
    ...differences,
  }));
