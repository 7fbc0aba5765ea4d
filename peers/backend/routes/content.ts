/*
 * Serves playlists from the state, and fixed or computed answers for wellness items, documents,
 * logs and feedback. Playlists are looked up through their owner, so the calls that read, change
 * or delete one share the same check. Uploads are not received here: the client gets a form that
 * points to `/storage` on the same host, with a fresh key prefix from `state.nextId()`. Handlers
 * that return `undefined` lead to an empty 204.
 */
import { createHash } from 'node:crypto';
import { FILES } from '../pictures.ts';
import { found, paged } from '../reply.ts';
import type { Call, Routes } from './route.ts';

/** A form with which a client puts one file into the storage, through the proxy beside the API. */
const presign = (prefix: string, { base, state }: Call) => ({
  url: `${base}/storage`,
  key_prefix: `${prefix}/${state.nextId()}`,
  fields: { policy: 'development', success_action_status: '201' },
});

/**
 * Without a party the id is `undefined`, which matches no playlist, so the list is empty.
 */
const playlists = ({ state, party }: Call) => state.data.playlists.filter(({ user_id }) => user_id === party?.id);
/**
 * Somebody else's playlist gives the same 404 as one that doesn't exist.
 */
const playlistOf = (call: Call) => found(playlists(call).find(({ id }) => id === call.params.id));

const WELLNESS = [
  ['Breathe out', 'Breathing', 3],
  ['Stretch at the desk', 'Movement', 5],
  ['A walk by the sea', 'Listening', 10],
] as const;

/** What people play, send and keep. */
export const contentRoutes: Routes = {
  'GET video_playlists': (call) => {
    // `meta` counts the whole list, not the page: 30 playlists give 25 items, `count` 30 and
    // `total_pages` 2.
    const { items, meta } = paged(playlists(call), call.query);
    return { video_playlists: items, meta };
  },
  'POST video_playlists': ({ state, party, body }) => {
    // The order matters: the body may replace the empty item list, but `id` and `user_id` come
    // after it and can't be overwritten.
    const playlist = { video_playlist_items: [], ...body.video_playlist, id: state.nextId(), user_id: found(party).id };
    state.data.playlists.push(playlist);
    return { video_playlist: playlist };
  },
  'PUT video_playlists/:id': (call) => ({
    video_playlist: Object.assign(playlistOf(call), call.body.video_playlist, { id: call.params.id }),
  }),
  'DELETE video_playlists/:id': (call) => {
    // Looked up first, so a missing playlist ends in 404 before the list is touched.
    const playlist = playlistOf(call);
    call.state.data.playlists = call.state.data.playlists.filter((other) => other !== playlist);
  },
  'GET wellness_items': ({ base }) => ({
    wellness_items: WELLNESS.map(([title, category, duration], index) => ({
      id: String(index + 1),
      title,
      category,
      duration,
      audio_only: category === 'Listening',
      thumbnail_url: `${base}/pictures/office.svg`,
      url: `${base}/messages/1.html`,
    })),
    meta: { total_pages: 1, count: WELLNESS.length },
  }),
  'GET video_thumbnails': ({ query }) => found(FILES[new URL(query.get('url') ?? '', 'http://backend').pathname]),
  'POST documents': ({ base, query }) => {
    // The same `file_hash` gives the same key each time, so a file sent again keeps its key.
    const key = createHash('sha256')
      .update(query.get('file_hash') ?? '')
      .digest('hex');
    return { key, pre_signed_url: { url: `${base}/storage`, fields: { policy: 'development' } } };
  },
  'GET documents/:id': ({ base }) => ({ status: 'available', url: `${base}/messages/1.html` }),
  'POST crash_reports': (call) => presign('crashes', call),
  'POST users/logs': (call) => presign('logs', call),
  'POST guests/logs': (call) => presign('logs', call),
  'POST feedbacks': ({ state }) => ({ feedback: { id: state.nextId() } }),
  'PATCH users/nudge': () => undefined,
  'POST srl_lesson_task_views': () => undefined,
  'GET users/google/integration/presigned_url': (call) => presign('drive', call),
  'GET users/microsoft/integration/presigned_url': (call) => presign('onedrive', call),
};
