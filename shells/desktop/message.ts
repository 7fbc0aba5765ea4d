/** Shows a message in a small window of the system, where no browser can show one. */
import { spawn } from 'node:child_process';

/** The programs that can do this on Linux. Which of them is there depends on the user's desktop. */
const PROGRAMS: [program: string, argumentsFor: (text: string) => string[]][] = [
  ['zenity', (text) => ['--error', '--no-markup', '--width=420', '--title=Duru', '--text', text]],
  ['kdialog', (text) => ['--title', 'Duru', '--error', text]],
  ['xmessage', () => ['-center', '-title', 'Duru', '-file', '-']],
];
/** `xmessage` would cut longer lines. */
const LINE = /(.{1,70})( |$)/g;

function starts(program: string, args: string[], input: Buffer) {
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] });
  child.stdin.on('error', () => {}); // the other programs don't read it
  child.stdin.end(input);
  child.unref();
  return new Promise<boolean>((resolve) => {
    child.once('spawn', () => resolve(true)).once('error', () => resolve(false));
  });
}

export async function showMessage(text: string) {
  if (process.platform !== 'linux') return;
  // `xmessage` knows only the letters of Latin-1.
  const lines = Buffer.from(text.replaceAll('’', "'").replace(LINE, '$1\n').trimEnd(), 'latin1');
  for (const [program, argumentsFor] of PROGRAMS) if (await starts(program, argumentsFor(text), lines)) return;
}
