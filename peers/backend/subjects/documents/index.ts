import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { found, Reply } from '../../reply.ts';
import type { State } from '../../state.ts';
import type { Subject } from '../../subject.ts';
import { filesOf } from '../storage.ts';
import { toPdf } from './office.ts';

interface Document {
  status: 'pending' | 'available' | 'error';
  /** The reason why the slides couldn't be converted. */
  error?: string;
  pdf?: Buffer;
}

const sample = (name: string) => readFileSync(new URL(name, import.meta.url));

/** The hash of the sample slides. Their pages are ready, so nobody needs an office program to try them. */
const SAMPLE = createHash('md5').update(sample('volcanoes.pptx')).digest('hex');

const documents = new WeakMap<State, Map<string, Document>>();

function documentsOf(state: State) {
  const known =
    documents.get(state) ??
    new Map<string, Document>([[SAMPLE, { status: 'available', pdf: sample('volcanoes.pdf') }]]);
  documents.set(state, known);
  return known;
}

/** Starts to convert slides. This happens when a client first asks about the uploaded document. */
function convert(slides: Buffer): Document {
  const document: Document = { status: 'pending' };
  toPdf(slides).then(
    (pdf) => Object.assign(document, { status: 'available', pdf }),
    (error: Error) => Object.assign(document, { status: 'error', error: error.message }),
  );
  return document;
}

/** Converts uploaded slides to PDF pages, which the client can show. */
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
