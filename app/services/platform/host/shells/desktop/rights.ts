import { inTime } from '../../../../../lib/util/inTime.ts';
import type { Programs, Right, Rights } from '../../index.ts';

const RIGHTS: Right[] = ['accessibility', 'camera', 'microphone', 'screen'];
const TIMEOUT_MS = 5000;

const all = (status: string) => Object.fromEntries(RIGHTS.map((right) => [right, status]));

/** The program `permissions` comes with the application. It prints a line for each right, such as "camera denied". */
export function createRights(programs: Programs): Rights {
  return {
    read: async () => {
      try {
        const lines = await inTime(programs.run('permissions', ['status']), TIMEOUT_MS);
        const statuses = lines.split('\n').map((line): [string, string] => {
          const [right = '', status = ''] = line.trim().split(' ');
          return [right, status];
        });
        return Object.fromEntries(statuses);
      } catch {
        // The rights are unknown. Let the user go on: the system itself asks when a right is first needed.
        return all('authorized');
      }
    },
    ask: async (right) => void (await programs.run('permissions', ['ask', right])),
  };
}
