/**
 * Simulates a program that comes with the application, or a command of another system.
 * The file `$DURU_SCRIPTS/NAME.json` says what it does. It holds a list of `{ args, steps }`: the last entry counts
 * whose `args`, a regular expression, match the arguments. While the program runs, it also follows the steps that are
 * added to the file `NAME.orders`, one in each line.
 * A step is `{ print }`, `{ complain }` (prints an error), `{ wait }` (in ms), `{ exit }` (with this code) or `{ die }`
 * (crashes). The program runs until its input ends, unless a step ends it before.
 * A native module also has `calls`, with the steps for each call. Such a step can also be `{ answer }` or `{ refuse }`.
 * A call without steps is answered with null.
 * The program notes its start, and each line of its input, in the file `NAME.calls`.
 */
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setInterval } from 'node:timers';
import { setTimeout as wait } from 'node:timers/promises';

const [, , name, ...args] = process.argv;
const folder = process.env.DURU_SCRIPTS;
if (!folder) {
  console.error(`${name} is not installed`);
  process.exit(127);
}
const file = (ending) => join(folder, `${name}.${ending}`);
const read = (path) => (existsSync(path) ? readFileSync(path, 'utf8') : '');
const note = (call) => appendFileSync(file('calls'), `${JSON.stringify(call)}\n`);

const say = (message) => console.log(JSON.stringify(message));

async function follow(steps, id) {
  for (const step of steps) {
    if ('print' in step) console.log(step.print);
    if ('answer' in step) say({ id, result: step.answer });
    if ('refuse' in step) say({ id, error: step.refuse });
    if ('complain' in step) console.error(step.complain);
    if ('wait' in step) await wait(step.wait);
    if ('exit' in step) process.exit(step.exit);
    if ('die' in step) process.kill(process.pid, 'SIGKILL');
  }
}

note({ args });
const lines = createInterface(process.stdin);
lines.on('close', () => process.exit());
lines.on('line', (line) => {
  note({ line });
  if (!script?.calls) return;
  const { id, call } = JSON.parse(line);
  void follow(script.calls[call] ?? [{ answer: null }], id);
});

const orders = () => read(file('orders')).split('\n').slice(0, -1);
let done = orders().length; // skip the steps that are in the file from earlier runs of this program
const script = JSON.parse(read(file('json')) || '[]').findLast((part) =>
  new RegExp(part.args ?? '').test(args.join(' ')),
);
if (!script) {
  console.error(`nobody told ${name} what to do with ${args.join(' ')}`);
  process.exit(127);
}
if (script.calls) say({ event: 'loaded' });
await follow(script.steps ?? []);

setInterval(() => {
  const all = orders();
  const steps = all.slice(done).map((line) => JSON.parse(line));
  done = all.length;
  void follow(steps);
}, 50);
