/*
 * Answers an upload request with a key and a place to upload to, and reports whichever document is
 * asked for as available, with the same sample page.
 */
import { createHash } from 'node:crypto';
import type { Subject } from '../subject.ts';

/** Turns documents into pages that can be shown. */
export default {
  routes: {
    'POST documents': ({ base, query }) => {
      // The key depends only on the hash that the client sends, so the same hash leads to the same
      // key.
      const key = createHash('sha256')
        .update(query.get('file_hash') ?? '')
        .digest('hex');
      return { key, pre_signed_url: { url: `${base}/storage`, fields: { policy: 'development' } } };
    },
    'GET documents/:id': ({ base }) => ({ status: 'available', url: `${base}/messages/evening.html` }),
  },
} satisfies Subject;
