import { randomUUID } from 'node:crypto';
import { Reply } from '../reply.ts';
import type { State } from '../state.ts';
import type { Call, Subject } from '../subject.ts';

/** A form with which a client puts one file into the storage, through the proxy beside the API. */
export const presign = (prefix: string, { base, state }: Call) => ({
  url: `${base}/storage`,
  key_prefix: `${prefix}/${state.nextId()}`,
  fields: { policy: 'development', signature: randomUUID(), success_action_status: '201' },
});

const stored = new WeakMap<State, Map<string, Buffer>>();

/** The uploaded files, by their keys. */
export function filesOf(state: State) {
  const files = stored.get(state) ?? new Map<string, Buffer>();
  stored.set(state, files);
  return files;
}

/** Cuts the file out of an upload: it is the last part of the form. */
function fileOf(form: Buffer) {
  const head = form.indexOf('name="file"');
  const boundary = form.subarray(0, form.indexOf('\r\n'));
  return form.subarray(form.indexOf('\r\n\r\n', head) + 4, form.lastIndexOf(boundary) - 2);
}

export default {
  routes: {
    'POST crash_reports': (call) => presign('crashes', call),
    'POST users/logs': (call) => presign('logs', call),
    'POST guests/logs': (call) => presign('logs', call),
  },
  rootRoutes: {
    'POST services/s3-upload-proxy': ({ body, bytes, state }) => {
      filesOf(state).set(String(body.key), fileOf(bytes));
      return new Reply('{}', 'application/json', Number(body.success_action_status) || 201);
    },
  },
} satisfies Subject;
