import { keep, say } from '/page/kit.js';

const MINUTE = 60;
const HOUR = 3600;
const HALF_DAY = 43_200;

const twoDigits = (value) => String(Math.floor(value)).padStart(2, '0');
const clockTime = (seconds) =>
  `${twoDigits(seconds / HOUR)}:${twoDigits((seconds / MINUTE) % MINUTE)}:${twoDigits(seconds % MINUTE)}`;
const stopwatchTime = (seconds) =>
  `${twoDigits(seconds / MINUTE)}:${twoDigits(seconds % MINUTE)}.${twoDigits((seconds * 100) % 100)}`;

const now = () => {
  const date = new Date();
  return date.getHours() * HOUR + date.getMinutes() * MINUTE + date.getSeconds();
};

const elapsed = ({ shown, since }) => (shown + (since === null ? 0 : Math.max(0, Date.now() - since))) / 1000;

/** The time that each type of widget shows, as text. */
const readings = {
  clock: () => clockTime(now()),
  stopwatch: (_config, reading) => stopwatchTime(elapsed(reading)),
  // Rounded up: a countdown of five minutes begins with 5:00, and ends when it shows nothing but zeros.
  timer: ({ seconds }, reading) => clockTime(Math.ceil(Math.max(0, seconds - elapsed(reading)))),
};

const turn = (element, hand, part) => {
  element.querySelector(hand).style.transform = `rotate(${part * 360}deg)`;
};

/** The widgets on the page, each with the last data from the box. */
const shown = new Map();

function tick() {
  for (const [element, { config, reading }] of shown) {
    if (!element.isConnected) shown.delete(element);
    else if (reading) {
      say(element, 'time', readings[config.type](config.data, reading));
      turn(element, '.hours', now() / HALF_DAY);
      turn(element, '.minutes', now() / HOUR);
      turn(element, '.seconds', now() / MINUTE);
    }
  }
  requestAnimationFrame(tick);
}
requestAnimationFrame(tick);

function update(element, { data, id }, { widgets }) {
  const { widget_config: config, ending } = data;
  const { style, title } = config.data;
  const reading = widgets[id];
  shown.set(element, { config, reading });
  element.dataset.face = config.type === 'clock' ? style : 'digital';
  element.classList.toggle('ending', ending);
  say(element, 'figcaption', title);
  const laps = (reading?.laps ?? []).map((lap, index) => ({
    html: '<li></li>',
    key: String(index),
    update: (item) => (item.textContent = `${index + 1}   ${stopwatchTime(lap / 1000)}`),
  }));
  keep(element.querySelector('ol'), laps.slice(-5));
}

const TICKS = Array.from({ length: 12 }, (_, hour) => `<path d="M50 7v6" transform="rotate(${hour * 30} 50 50)"/>`);

const html = `<figure class="widget">
  <figcaption></figcaption>
  <div>
    <svg viewBox="0 0 100 100">
      <circle cx="50" cy="50" r="47"/>${TICKS.join('')}
      <path class="hours" d="M50 50V28"/><path class="minutes" d="M50 50V15"/><path class="seconds" d="M50 56V13"/>
    </svg>
    <time></time>
  </div>
  <ol></ol>
</figure>`;

export default { displays: { widget: { html, update } } };
