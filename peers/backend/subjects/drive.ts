import { readFileSync, statSync } from 'node:fs';
import { found, Refusal } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';
import { accountFor, tokenOf } from './linked-accounts.ts';
import { partOf } from './media/index.ts';

interface Item {
  id: string;
  name: string;
  /** The id of the folder that holds the item. Missing when the item is at the top of the drive. */
  folder?: string;
  /** The type of a file. Missing when the item is a folder. */
  mime?: string;
  /** The file with the item's content, among the samples of other subjects. */
  sample?: string;
}

const PDF = { mime: 'application/pdf', sample: 'documents/volcanoes.pdf' };
const PHOTO = { mime: 'image/jpeg', sample: 'media/eruption.jpg' };
const VIDEO = { mime: 'video/webm', sample: 'media/eruption.webm' };

/** With these photos the top of the drive has 130 items, so clients must load it in several pages. */
const TRIP = Array.from({ length: 124 }, (_one, index) => `Field Trip ${String(index + 1).padStart(3, '0')}.jpg`);

/** The files and folders of the drive, newest first. */
const ITEMS: Item[] = [
  { id: 'science', name: 'Science' },
  { id: 'volcanoes', name: 'Volcanoes', folder: 'science' },
  { id: 'etna', name: 'Etna.jpg', folder: 'volcanoes', ...PHOTO },
  { id: 'krakatoa', name: 'Krakatoa 1883.webm', ...VIDEO },
  { id: 'diary', name: 'Eruption Diary.pdf', ...PDF },
  {
    id: 'types',
    name: 'Types of Volcano',
    mime: 'application/vnd.google-apps.presentation',
    sample: 'documents/volcanoes.pptx',
  },
  { id: 'sounds', name: 'Rumbling.webm', mime: 'audio/webm', sample: 'media/eruption.webm' },
  { id: 'marks', name: 'Marks.xlsx', mime: 'application/vnd.ms-excel', sample: 'documents/volcanoes.pptx' },
  ...TRIP.map((name, index) => ({ id: `trip-${index}`, name, ...PHOTO })),
];

const sizeOf = ({ sample }: Item) => (sample ? statSync(new URL(sample, import.meta.url)).size : 0);

const SORTS: Record<string, (one: Item, other: Item) => number> = {
  modified_at: (one, other) => ITEMS.indexOf(other) - ITEMS.indexOf(one),
  name: (one, other) => one.name.localeCompare(other.name),
  size: (one, other) => sizeOf(one) - sizeOf(other),
};

function list(call: Call) {
  const { base, query } = call;
  const account = accountFor(call, 'google', 'drive_readonly');
  const folder = query.get('folder_id') ?? undefined;
  const wanted = (query.get('search') ?? '').toLowerCase();
  const sorted = ITEMS.filter((item) => item.folder === folder && item.name.toLowerCase().includes(wanted)).sort(
    SORTS[query.get('sort') ?? ''] ?? (() => 0),
  );
  if (query.get('sort_direction') === 'descending') sorted.reverse();
  const start = Number(query.get('page_token') ?? 0);
  const end = start + Number(query.get('page_size') ?? 20);
  return {
    access_token: tokenOf(account),
    files: sorted.slice(start, end).map(({ id, mime, name, sample }) => ({
      id,
      mime,
      name,
      thumbnail_url: sample && `${base}/media/eruption.jpg`,
      type: sample ? 'file' : 'folder',
      url: `${base}/drive/${id}`,
    })),
    next_page_token: end < sorted.length ? String(end) : null,
  };
}

function download({ headers, params, state }: Call) {
  const accounts = state.data.accounts.flatMap(({ links }) => links.get('google') ?? []);
  const isKnown = accounts.some((account) => headers.authorization === `Bearer ${tokenOf(account)}`);
  if (!isKnown) throw new Refusal(401, { error: 'Nobody has linked this drive.' });
  const { mime = '', sample = '' } = found(ITEMS.find((item) => item.sample && item.id === params.id));
  return partOf(readFileSync(new URL(sample, import.meta.url)), mime, headers.range);
}

/** The online drive of users who have linked an account. All users have the same files. */
export default {
  routes: { 'GET users/google/integration/drive_items': list },
  rootRoutes: { 'GET drive/:id': download },
} satisfies Subject;
