import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import { fetchBlob } from '../../../../../lib/util/fetchBlob.ts';
import type { LogFolder } from '../../../../log-backup/runs.ts';

export const createLogFolder = ({ logs }: DesktopApi): LogFolder => ({
  ...logs,
  read: async (name) => fetchBlob(await logs.address(name)),
  append: async (name, text) => {
    const { ok, status } = await fetch(await logs.appending(name), { method: 'PUT', body: text });
    if (!ok) throw new Error(`the log was not written: ${status}`);
  },
});
