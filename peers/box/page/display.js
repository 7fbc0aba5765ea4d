/* global requestAnimationFrame, setInterval */

/** Draws the room's displays as the box tells them, and each stream's pictures as they come. */
const main = document.querySelector('main');
/** The last picture of each stream, for a display that joins in later. */
const pictures = new Map();
const COLOURS = { fullRange: false, matrix: 'bt709', primaries: 'bt709', transfer: 'bt709' };
const HEAD = 64;

const say = (element, selector, text = '') => {
  for (const part of element.querySelectorAll(selector)) part.textContent = text;
};

/** One element for each item, kept as long as the item is there: pictures stay, and animations run on. */
function keep(parent, items, update) {
  const before = new Map([...parent.children].map((element) => [element.dataset.key, element]));
  items.forEach(({ key, template, ...item }, index) => {
    const element = before.get(key) ?? document.getElementById(template).content.firstElementChild.cloneNode(true);
    before.delete(key);
    element.dataset.key = key;
    if (parent.children[index] !== element) parent.insertBefore(element, parent.children[index] ?? null);
    update(element, item);
  });
  before.forEach((element) => element.remove());
}

/** Where something lies on a split display, in per cent: on one quarter, on two that make a half, or everywhere. */
function areaOf(screens) {
  const columns = screens.map((position) => (position - 1) % 2);
  const rows = screens.map((position) => Math.floor((position - 1) / 2));
  const span = (values) => 50 * (Math.max(...values) - Math.min(...values) + 1);
  return { left: 50 * Math.min(...columns), top: 50 * Math.min(...rows), width: span(columns), height: span(rows) };
}

function updateShare(element, { client, data, id, isSplit, screens, type }) {
  const area = isSplit ? areaOf(screens) : { left: 0, top: 0, width: 100, height: 100 };
  for (const [name, value] of Object.entries(area)) element.style[name] = `${value}%`;
  element.classList.toggle('quarter', area.width < 100 || area.height < 100);
  if (type === 'widget') return say(element, 'figcaption', data.widget_config.title);
  element.classList.toggle('ready', data.ready);
  element.classList.toggle('is-frozen', data.frozen);
  element.classList.toggle('is-private', data.privacy_mode);
  const who = data.streamer?.name ?? client.name;
  say(element, '.who', who);
  say(element, '.waiting', `Waiting for ${who} …`);
  if (pictures.has(id) && element.querySelector('canvas').width !== pictures.get(id).width) draw(id);
}

const twoDigits = (value) => String(Math.floor(value)).padStart(2, '0');

function timeOf({ phase, remainingTime }) {
  const seconds = Math.ceil(remainingTime / 1000);
  return phase === 'end' ? 'Time’s up!' : `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

function show({ displays, isSplit, message, name, room_code, screens, timer }) {
  document.title = name;
  const visible = displays.filter(({ data, type }) => !data.hidden && type !== 'video');
  for (const id of pictures.keys()) if (!visible.some((display) => display.id === id)) pictures.delete(id);
  const places = screens.map((screen) => ({ ...screen, key: String(screen.room_position), template: 'display' }));
  keep(main, places, (element, { room_position, screen_name }) => {
    const here = visible.filter((display) => isSplit || display.screens.includes(room_position));
    element.classList.toggle('busy', here.length > 0);
    say(element, 'h1', name);
    say(element, '.code strong', room_code ?? '');
    element.querySelector('.code').hidden = !room_code;
    say(element, '.name', screens.length > 1 ? screen_name : '');
    say(element, '.message', message?.message);
    say(element, '.timer', timer.visible ? timeOf(timer) : '');
    const countdown = element.querySelector('.timer');
    countdown.className = `timer ${timer.position}`;
    countdown.dataset.phase = timer.phase;
    const shares = here.map((display) => ({
      ...display,
      isSplit,
      key: display.id,
      template: display.type === 'widget' ? 'widget' : 'share',
    }));
    keep(element.querySelector('.shares'), shares, updateShare);
  });
  tellTime();
}

function draw(id) {
  const { data, height, width } = pictures.get(id);
  const options = { codedHeight: height, codedWidth: width, colorSpace: COLOURS, format: 'I420', timestamp: 0 };
  const frame = new VideoFrame(data, options);
  for (const canvas of document.querySelectorAll(`[data-key="${id}"] canvas`)) {
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { height, width });
    canvas.getContext('2d').drawImage(frame, 0, 0);
  }
  frame.close();
}

function tellTime() {
  say(main, 'time', new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }));
}

function connect() {
  const link = new WebSocket(`ws://${location.host}/`);
  link.binaryType = 'arraybuffer';
  link.onopen = () => document.body.classList.remove('off');
  link.onmessage = ({ data }) => {
    if (typeof data === 'string') return show(JSON.parse(data));
    const { height, id, width } = JSON.parse(new TextDecoder().decode(data.slice(0, HEAD)));
    pictures.set(id, { data: new Uint8Array(data, HEAD), height, width });
    requestAnimationFrame(() => {
      if (pictures.has(id)) draw(id);
      // The box sends the next one only now.
      link.send(id);
    });
  };
  link.onclose = () => {
    document.body.classList.add('off');
    setTimeout(connect, 1000);
  };
}

setInterval(tellTime, 1000);
connect();
