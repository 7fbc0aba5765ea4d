import { Refusal } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';
import { presign } from './storage.ts';

function accountOf({ party }: Call) {
  if (party?.kind !== 'user') throw new Refusal(403, { error: 'Guests have no account.' });
  return party.account;
}

/** Whether a user has connected the service, and as whom. */
function info(call: Call, service: string) {
  const { links, user } = accountOf(call);
  const has_scopes = links.has(service);
  return { email: has_scopes ? user.email : null, has_scopes, has_signage: false };
}

function files({ base, query }: Call) {
  const all = Object.entries({ displays: 'Timetable', evening: 'Parents’ evening' }).map(([id, name]) => ({
    id,
    name,
    type: 'file',
    mime: 'text/html',
    url: `${base}/messages/${id}.html`,
  }));
  const wanted = (query.get('search') ?? '').toLowerCase();
  return {
    access_token: 'development',
    files: all.filter(({ name }) => name.toLowerCase().includes(wanted)),
    next_page_token: null,
  };
}

/** The drives and notebooks that users connect. */
export default {
  routes: {
    'GET users/google/integration/info': (call) => ({ ...info(call, 'google'), has_video_playlist_items: false }),
    'POST users/google/integration/link': (call) => void accountOf(call).links.add('google'),
    'POST users/google/integration/unlink': (call) => void accountOf(call).links.delete('google'),
    'GET users/google/integration/drive_items': files,
    'GET users/google/integration/presigned_url': (call) => presign('drive', call),
    'GET users/microsoft/integration/info': (call) => info(call, call.query.get('service') ?? ''),
    'POST users/microsoft/integration/link': (call) => void accountOf(call).links.add(call.body.service),
    'POST users/microsoft/integration/unlink': (call) => {
      for (const service of ['onedrive', 'onenote']) accountOf(call).links.delete(service);
    },
    'GET users/microsoft/integration/onenote_notebooks': () => ({
      notebooks: { 1: { name: 'Science', sections: { 1: { name: 'Chemistry', pages: { 1: { name: 'Acids' } } } } } },
    }),
    'GET users/microsoft/integration/presigned_url': (call) => presign('onedrive', call),
  },
} satisfies Subject;
