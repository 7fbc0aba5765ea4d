/** Shows a message in a small window of the system, where no browser can show one. */
import { spawn } from 'node:child_process';

/** The programs that can do this on Linux. Which of them is there depends on the user's desktop. */
const PROGRAMS = [
  ['zenity', '--error', '--no-markup', '--width=420', '--title=Duru', '--text'],
  ['kdialog', '--title', 'Duru', '--error'],
  ['xmessage', '-center', '-title', 'Duru'],
] as const;

const starts = (program: string, args: string[]) =>
  new Promise<boolean>((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore' });
    child.once('spawn', () => resolve(true)).once('error', () => resolve(false));
    child.unref();
  });

export async function showMessage(text: string) {
  if (process.platform !== 'linux') return;
  for (const [program, ...args] of PROGRAMS) if (await starts(program, [...args, text])) return;
}
