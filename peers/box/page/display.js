/** Draws the room's displays as the box tells them, and each stream's pictures as they come. */
const main = document.querySelector('main');
const pictures = new Map();
const names = { clock: 'Clock', stopwatch: 'Stopwatch', timer: 'Timer' };

const element = (tag, className, text = '') =>
  Object.assign(document.createElement(tag), { className, textContent: text });

/** Where a display lies on a screen, in per cent: the whole of it, or the quarters that it covers. */
function area(screens, isSplit) {
  if (!isSplit) return { left: 0, top: 0, width: 100, height: 100 };
  const columns = screens.map((position) => (position - 1) % 2);
  const rows = screens.map((position) => Math.floor((position - 1) / 2));
  const span = (values) => 50 * (Math.max(...values) - Math.min(...values) + 1);
  return { left: 50 * Math.min(...columns), top: 50 * Math.min(...rows), width: span(columns), height: span(rows) };
}

function content(display, isSplit) {
  const { data, id, screens, type } = display;
  const isStream = type === 'stream';
  const item = isStream ? element('canvas', 'stream') : element('div', 'widget', names[data.widget_config?.type]);
  item.dataset.display = id;
  for (const [name, value] of Object.entries(area(screens, isSplit))) item.style[name] = `${value}%`;
  if (isStream) pictures.set(id, [...(pictures.get(id) ?? []), item]);
  return item;
}

function show(room) {
  pictures.clear();
  document.title = room.name;
  const isSplit = room.screens.length === 1 && room.positions.length === 4;
  const visible = room.displays.filter(({ data }) => !data.hidden && !data.hibernating);
  main.replaceChildren(
    ...room.screens.map((place) => {
      const screen = element('section', 'screen');
      const idle = element('div', 'idle');
      idle.append(element('h1', '', room.name), element('p', '', 'Open Duru, pick this room and share your screen.'));
      const here = visible.filter(({ screens }) => isSplit || screens.includes(place.room_position));
      screen.append(idle, ...here.map((display) => content(display, isSplit)));
      if (room.room_code) screen.append(element('span', 'note code', room.room_code));
      if (room.message) screen.append(element('span', 'note bottom_right', room.message.message));
      if (room.timer.visible) {
        const seconds = Math.ceil(room.timer.remainingTime / 1000);
        const time = [seconds / 60, seconds % 60].map((value) => String(Math.floor(value)).padStart(2, '0')).join(':');
        screen.append(element('span', `note timer ${room.timer.position}`, time));
      }
      return screen;
    }),
  );
  for (const { data, id } of visible) if (data.frozen) frozen.add(id);
  for (const id of frozen) if (!visible.some((display) => display.id === id && display.data.frozen)) frozen.delete(id);
  for (const [id, last] of latest) {
    if (pictures.has(id)) draw(id, last);
    else latest.delete(id);
  }
}

const frozen = new Set();
const latest = new Map();

function draw(id, { buffer, height, width }) {
  const frame = new VideoFrame(buffer, { format: 'I420', codedHeight: height, codedWidth: width, timestamp: 0 });
  for (const canvas of pictures.get(id) ?? []) {
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { height, width });
    canvas.getContext('2d').drawImage(frame, 0, 0);
  }
  frame.close();
}

function connect() {
  const link = new WebSocket(`ws://${location.host}/`);
  link.binaryType = 'arraybuffer';
  link.onmessage = ({ data }) => {
    if (typeof data === 'string') return show(JSON.parse(data));
    const { height, id, width } = JSON.parse(new TextDecoder().decode(data.slice(0, 64)));
    if (frozen.has(id)) return;
    const picture = { buffer: new Uint8Array(data, 64), height, width };
    latest.set(id, picture);
    draw(id, picture);
  };
  link.onclose = () => setTimeout(connect, 1000);
}

connect();
