import subjects from '/subjects.js';
import { keep, say } from './kit.js';
import { receivePicture, refreshPictures } from './pictures.js';

/** Draws the room's displays from the state that the box sends: their content, then the layers beside and over it. */
const main = document.querySelector('main');
const display = document.getElementById('display').innerHTML;

/** How to draw each type of display. The `page.js` files of the subjects define this. */
const types = Object.assign({}, ...subjects.map(({ displays }) => displays));
const layers = ['beside', 'over'];

/** The place of these quarters on a split display, in per cent: one quarter, a half or the whole display. */
function areaOf(screens) {
  const columns = screens.map((position) => (position - 1) % 2);
  const rows = screens.map((position) => Math.floor((position - 1) / 2));
  const span = (values) => 50 * (Math.max(...values) - Math.min(...values) + 1);
  return { left: 50 * Math.min(...columns), top: 50 * Math.min(...rows), width: span(columns), height: span(rows) };
}

function place(element, area) {
  for (const [name, value] of Object.entries(area)) element.style[name] = `${value}%`;
  element.classList.toggle('quarter', area.width < 100 || area.height < 100);
}

function show(state) {
  const { display_list, isSplit, name, screens } = state;
  document.title = name;
  const visible = display_list.filter(({ data, type }) => !data.hidden && type in types);
  const drawScreen = (element, screen) => {
    const here = visible.filter((record) => isSplit || record.screens.includes(screen.room_position));
    element.classList.toggle('busy', here.length > 0);
    say(element, 'h1', name);
    say(element, '.name', screens.length > 1 ? screen.screen_name : '');
    const content = here.map((record) => ({
      html: types[record.type].html,
      key: record.id,
      update: (figure) => {
        place(figure, isSplit ? areaOf(record.screens) : { left: 0, top: 0, width: 100, height: 100 });
        types[record.type].update(figure, record, state);
      },
    }));
    keep(element.querySelector('.content'), content);
    for (const layer of layers) {
      const drawings = subjects.flatMap(({ [layer]: drawing, name: key }) => (drawing ? [{ ...drawing, key }] : []));
      const items = drawings.map(({ html, key, update }) => ({
        html,
        key,
        update: (part) => update(part, state, screen),
      }));
      keep(element.querySelector(`.${layer}`), items);
    }
  };
  const items = screens.map((screen) => ({
    html: display,
    key: String(screen.room_position),
    update: (element) => drawScreen(element, screen),
  }));
  keep(main, items);
  refreshPictures();
}

/**
 * Takes a picture of a film from a link, because only this page decodes such films. Without a film, the picture is
 * empty.
 */
function photograph(id) {
  const film = document.querySelector(`video[data-display="${id}"]`);
  const [height, width] = [film?.videoHeight ?? 0, film?.videoWidth ?? 0];
  const canvas = Object.assign(document.createElement('canvas'), { height, width });
  if (film) canvas.getContext('2d').drawImage(film, 0, 0);
  return canvas.toDataURL('image/jpeg');
}

function connect() {
  const link = new WebSocket(`ws://${location.host}/`);
  link.binaryType = 'arraybuffer';
  link.onopen = () => document.body.classList.remove('off');
  link.onmessage = ({ data }) => {
    if (typeof data === 'string') {
      const message = JSON.parse(data);
      if (message.photograph) link.send(photograph(message.photograph));
      else show(message);
    }
    // The box sends the next picture only after this page has confirmed that the last one is painted.
    else receivePicture(data, (id) => link.send(id));
  };
  link.onclose = () => {
    document.body.classList.add('off');
    setTimeout(connect, 1000);
  };
}

connect();
