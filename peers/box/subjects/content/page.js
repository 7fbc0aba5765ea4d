import { say } from '/page/kit.js';

/**
 * The film jumps to the box's position only when it is further away than this: users see each jump, but no small
 * difference.
 */
const TOLERANCE_S = 1;

const setAddress = (element, address) => {
  if (element.getAttribute('src') === address) return;
  if (address) element.src = address;
  else element.removeAttribute('src');
};

/** Plays a film at the position that the box tells. */
function follow(player, { duration, has_subtitles, playing, position, subtitles }, id) {
  if (Math.abs(player.currentTime - position) > TOLERANCE_S)
    player.currentTime = Math.min(position, duration || position);
  if (playing && player.paused) player.play().catch(() => {});
  if (!playing) player.pause();
  const track = player.querySelector('track');
  setAddress(track, has_subtitles ? `/subtitles/${id}` : null);
  track.track.mode = has_subtitles && subtitles ? 'showing' : 'hidden';
}

/** Shows what the display plays now: a picture or a film from the box, or a stream. */
function update(element, { data, id }) {
  const { ready, streams, title, video } = data;
  say(element, 'figcaption', title ?? '');
  const [image, player, stream] = ['img', 'video', 'canvas'].map((name) => element.querySelector(name));
  const isPicture = video?.type === 'image';
  const isFilm = Boolean(video) && !isPicture && !streams;
  const address = ready && video ? `/content/${id}/${video.id}` : null;
  image.hidden = !isPicture || !address;
  player.hidden = !isFilm || !address;
  stream.hidden = !streams;
  stream.dataset.picture = id;
  player.dataset.display = id;
  element.classList.toggle('waits', Boolean(video) && !ready);
  setAddress(image, isPicture ? address : null);
  setAddress(player, isFilm ? address : null);
  if (isFilm && address) follow(player, data, id);
}

export default {
  displays: {
    video: {
      html: `<figure class="video">
        <img alt="" hidden><video muted hidden><track kind="subtitles"></video><canvas hidden></canvas>
        <figcaption></figcaption>
      </figure>`,
      update,
    },
  },
};
