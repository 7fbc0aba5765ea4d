import { Reply } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

/** A form with which a client puts one file into the storage, through the proxy beside the API. */
export const presign = (prefix: string, { base, state }: Call) => ({
  url: `${base}/storage`,
  key_prefix: `${prefix}/${state.nextId()}`,
  fields: { policy: 'development', success_action_status: '201' },
});

export default {
  routes: {
    'POST crash_reports': (call) => presign('crashes', call),
    'POST users/logs': (call) => presign('logs', call),
    'POST guests/logs': (call) => presign('logs', call),
    'POST feedbacks': ({ state }) => ({ feedback: { id: state.nextId() } }),
  },
  rootRoutes: {
    'POST services/s3-upload-proxy': ({ body }) =>
      new Reply('{}', 'application/json', Number(body.success_action_status) || 201),
  },
} satisfies Subject;
