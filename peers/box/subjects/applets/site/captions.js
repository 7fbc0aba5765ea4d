/*
 * Collects captions typed here or on the pages of other devices, and passes on the latest. A typed
 * line goes to the other pages as an 'applet' message, and each of them adds it to its own list.
 */
import { ask, listen } from './link.js';

/** How many of the latest captions this page sends to the display and to the client. */
const SHOWN = 2;

const lines = [];

function add(line) {
  lines.push(line);
  const paragraph = document.createElement('div');
  paragraph.textContent = line;
  document.getElementById('captions').append(paragraph);
  paragraph.scrollIntoView();
  void ask('set-client-captions', { captions: lines.slice(-SHOWN) });
}

const input = document.querySelector('input');

function say() {
  const line = input.value;
  if (!line) return;
  input.value = '';
  add(line);
  void ask('applet', { line });
  // Stands here and not in `add`, so that only the page where the line was typed sets the display.
  void ask('set-box-captions', { captions: lines.slice(-SHOWN) });
}

document.querySelector('button').onclick = say;
input.onkeydown = ({ key }) => key === 'Enter' && say();

listen(({ payload, type }) => {
  if (type === 'applet' && payload.line) add(payload.line);
});
void ask('ready');
