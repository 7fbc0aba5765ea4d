import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { found, Reply } from '../../reply.ts';
import type { State } from '../../state.ts';
import type { Subject } from '../../subject.ts';
import { filesOf } from '../storage.ts';
import { toPdf } from './office.ts';

interface Document {
  status: 'pending' | 'available' | 'error';
  /** Why there are no pages. */
  error?: string;
  pdf?: Buffer;
}

const sample = (name: string) => readFileSync(new URL(name, import.meta.url));

/** Slides whose pages are here already, so that they can be tried without an office program. */
const SAMPLE = createHash('md5').update(sample('volcanoes.pptx')).digest('hex');

const documents = new WeakMap<State, Map<string, Document>>();

function documentsOf(state: State) {
  const known =
    documents.get(state) ??
    new Map<string, Document>([[SAMPLE, { status: 'available', pdf: sample('volcanoes.pdf') }]]);
  documents.set(state, known);
  return known;
}

/** Begins with the first question about an uploaded document. */
function convert(slides: Buffer): Document {
  const document: Document = { status: 'pending' };
  toPdf(slides).then(
    (pdf) => Object.assign(document, { status: 'available', pdf }),
    (error: Error) => Object.assign(document, { status: 'error', error: error.message }),
  );
  return document;
}

/** Turns slides into pages that can be shown. */
export default {
  routes: {
    'POST documents': ({ base, query, state }) => {
      const key = query.get('file_hash') ?? '';
      const isHeld = documentsOf(state).has(key);
      return { key, pre_signed_url: isHeld ? null : { url: `${base}/storage`, fields: { policy: 'development' } } };
    },
    'GET documents/:id': ({ base, params: { id = '' }, state }) => {
      const known = documentsOf(state);
      if (!known.has(id)) known.set(id, convert(found(filesOf(state).get(`documents/${id}`))));
      const { error, status } = found(known.get(id));
      return { error, status, url: status === 'available' ? `${base}/pages/${id}` : undefined };
    },
  },
  rootRoutes: {
    'GET pages/:id': ({ params: { id = '' }, state }) =>
      new Reply(found(documentsOf(state).get(id)?.pdf), 'application/pdf'),
  },
} satisfies Subject;
