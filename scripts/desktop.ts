import { PASSWORD } from '../peers/backend/index.ts';
import { runDesktop } from '../shells/desktop/run.ts';
import { startPackagedApp } from '../shells/packaged/host.ts';
import { startPhone } from '../shells/phone/host.ts';
import { runScriptedApplication } from '../shells/scripted/run.ts';
import { startSchool } from './school.ts';

const { DURU_BACKEND, DURU_CONFIG, DURU_DIST } = process.env;
const LONGEST_WAIT_MS = 3000;

/** Whether `npm start` has started a school. Other programs like to use the same port, and may answer anything. */
const runsSchool = () =>
  fetch('http://127.0.0.1:3000/control/log', { signal: AbortSignal.timeout(LONGEST_WAIT_MS) })
    .then((answer) => answer.json())
    .then(Array.isArray, () => false);

/** Uses the school that `npm start` has started, or starts one. */
async function findSchool() {
  if (DURU_BACKEND || DURU_CONFIG) return;
  const room = (await runsSchool()) ? undefined : (await startSchool()).boxes[0];
  console.log(`
Duru opens in its own window. Pick Harbourview School and sign in:

  Teacher    amira@harbourview.example
  Password   ${PASSWORD}${room ? `\n  Display    ${room.url}/ (of ${room.room.name})` : ''}

Closing the window hides it. Ctrl+C ends it.`);
}

/** The applications whose native part isn't in this project. A host simulates it. */
const scripted = new Map([
  ['--phone', { name: 'phone', start: startPhone }],
  ['--packaged', { name: 'packaged', start: startPackagedApp }],
]);

const [kind = '', ...args] = process.argv.slice(2);
const dist = DURU_DIST ?? 'dist';
const application = scripted.get(kind);
if (application) await runScriptedApplication({ ...application, dist, launch: args, prepare: findSchool });
else await runDesktop({ dist, launch: process.argv.slice(2), prepare: findSchool });
process.exit();
