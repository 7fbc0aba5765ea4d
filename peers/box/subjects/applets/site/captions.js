import { ask, listen } from './link.js';

/** So many lines stand on the other screens of the clients, and on the display. */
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

document.querySelector('form').onsubmit = (event) => {
  event.preventDefault();
  const { line } = event.target.elements;
  if (!line.value) return;
  add(line.value);
  void ask('applet', { line: line.value });
  void ask('set-box-captions', { captions: lines.slice(-SHOWN) });
  line.value = '';
};

listen(({ payload, type }) => {
  if (type === 'applet' && payload.line) add(payload.line);
});
void ask('ready');
