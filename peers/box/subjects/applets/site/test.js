/*
 * Offers a button for each request in a table, and logs what is answered, for trying out the
 * client and the box by hand. A loop makes one section per heading of the table, and each button
 * sends its request through `ask`. Messages that nobody here asked for arrive through `listen` and
 * go to the same log.
 */
import { ask, listen } from './link.js';

const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';

/** The requests that the buttons of the page send, each with its payload. */
const REQUESTS = {
  Device: [
    ['get-client-ip'],
    ['get-client-token'],
    ['get-user-name'],
    ['get-platform-info'],
    ['open-in-browser', { url: 'https://duru.example/' }],
    ['send-client-event', { name: 'test_applet', data: { button: 'pressed' } }],
    ['download-image', { dataUrl: PICTURE }],
  ],
  Cloud: [
    ['export-to-cloud', { dataUrl: PICTURE, destination: 'google-drive' }],
    ['export-to-cloud', { dataUrl: PICTURE, destination: 'one-drive' }],
    ['export-to-cloud', { dataUrl: PICTURE, destination: 'one-note' }],
  ],
  Storage: [
    ['set-client-storage', { key: 'note', value: 'kept on this device' }],
    ['get-client-storage', { key: 'note' }],
  ],
  View: [
    ['set-client-view-mode', { mode: 'fullscreen' }],
    ['set-client-view-mode', { mode: 'focused' }],
    ['set-client-view-mode', { mode: 'normal' }],
    ['get-client-applet-visibility'],
    ['set-client-captions', { captions: ['Hello from the applet', 'A second line'] }],
    ['set-client-can-leave-room', { canLeaveRoom: false }],
    ['set-client-can-leave-room', { canLeaveRoom: true }],
    ['navigate-home'],
    ['stop-applet'],
  ],
  Room: [['get-client-room-access-mode'], ['get-room-student-lock'], ['get-client-signage-lock'], ['get-room-devices']],
  Displays: [
    ['get-display-state'],
    ['start-screen-share', {}],
    ['pause-screen-share', {}],
    ['resume-screen-share', {}],
    ['stop-screen-share', {}],
    ['stop-play-content', {}],
    ['share-screen', { device_id: '' }],
  ],
  Control: [
    ['get-control-status'],
    ['request-control'],
    ['cancel-control', {}],
    ['grant-control', { device_id: '' }],
    ['revoke-control'],
  ],
  Timer: [
    ['toggle-client-timer-controls'],
    ['show-timer'],
    ['start-timer'],
    ['pause-timer'],
    ['adjust-timer', { ms: 60_000 }],
    ['set-timer-position', { position: 'top_left' }],
    ['stop-timer'],
    ['hide-timer'],
    ['get-client-timer-status'],
  ],
  Box: [
    ['ready'],
    ['applet', { greeting: 'Hello to all other pages' }],
    ['get-user-roles'],
    ['set-box-captions', { captions: ['Hello on the display'] }],
  ],
};

const log = document.getElementById('log');

/**
 * Strings are logged as they are and other values as JSON, so a type stays readable next to its
 * payload.
 */
function note(...parts) {
  const line = parts.map((part) => (typeof part === 'string' ? part : JSON.stringify(part, null, 1))).join(' ');
  const entry = document.createElement('p');
  entry.textContent = line;
  log.prepend(entry);
  // New entries go on top, so the last node is the oldest. This keeps a long session from filling
  // the page.
  while (log.childNodes.length > 100) log.lastChild.remove();
}

function button([type, payload]) {
  const element = document.createElement('button');
  // Tells buttons of the same type apart, as in 'export-to-cloud: one-drive'. The test below is
  // for undefined because `false` must show too: 'set-client-can-leave-room: false'.
  const detail = payload?.destination ?? payload?.mode ?? payload?.canLeaveRoom;
  element.textContent = detail === undefined ? type : `${type}: ${detail}`;
  // Logs when the acknowledgement arrives. `ask` has no time limit, so a request that is never
  // acknowledged leaves no entry.
  element.onclick = async () => note('←', type, await ask(type, payload));
  return element;
}

for (const [heading, requests] of Object.entries(REQUESTS)) {
  const row = document.createElement('section');
  row.className = 'row';
  const title = document.createElement('h2');
  title.textContent = heading;
  row.append(title, ...requests.map(button));
  document.getElementById('requests').append(row);
}

// What this returns is sent back as the payload of a response. An unticked box still answers, with
// { handled: false }; undefined gives an acknowledgement without a response.
listen(({ payload, type }) => {
  note('→', type, payload ?? '');
  return type === 'screen-share-request' ? { handled: document.getElementById('intercept').checked } : undefined;
});
// The module waits here, so the global functions below exist only after 'ready' is acknowledged.
note('←', 'ready', await ask('ready'));

// Developers use these functions in the console, and tests call them.
Object.assign(globalThis, { ask, listen });
