/*
 * Draws a stream on a display page: a canvas for the picture, a text for the time before the first
 * frame, and a plate with the name and the signs for paused and private. `update` only sets text,
 * classes and the canvas's picture id.
 */
import { say } from '/page/kit.js';

const html = `
  <figure class="stream">
    <canvas></canvas>
    <p class="waiting"></p>
    <figcaption class="plate">
      <svg class="paused" viewBox="0 0 24 24" role="img" aria-label="Paused">
        <rect class="full" x="6" y="5" width="3" height="14" rx="0.8" />
        <rect class="full" x="15" y="5" width="3" height="14" rx="0.8" />
      </svg>
      <svg class="private" viewBox="0 0 24 24" role="img" aria-label="Private">
        <path d="M12 3l7.5 2.8V12c0 4.3-2.8 7.3-7.5 9-4.7-1.7-7.5-4.7-7.5-9V5.8z" />
        <path class="full" d="M12 3v18c-4.7-1.7-7.5-4.7-7.5-9V5.8z" />
      </svg>
      <span class="who"></span>
    </figcaption>
  </figure>`;

function update(element, { client, data, id }) {
  // `streamer` is set only when a presenter shows another device's screen.
  const who = data.streamer?.name ?? client.name;
  element.querySelector('canvas').dataset.picture = id;
  // The flags must be booleans, because `toggle` with undefined flips the class instead of
  // removing it.
  element.classList.toggle('ready', data.ready);
  element.classList.toggle('is-frozen', data.frozen);
  element.classList.toggle('is-private', data.privacy_mode);
  say(element, '.who', who);
  say(element, '.waiting', `Waiting for ${who} …`);
}

export default { displays: { stream: { html, update } } };
