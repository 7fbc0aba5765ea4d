import { say } from '/page/kit.js';

/** What the display plays now: a picture from the box, or a link. */
function update(element, { data, id }) {
  const { ready, title, video, video_url } = data;
  say(element, 'figcaption', title ?? '');
  const image = element.querySelector('img');
  const player = element.querySelector('video');
  const address = video?.type === 'image' && ready ? `/content/${id}/${video.id}` : '';
  image.hidden = !address;
  player.hidden = !video_url;
  if (address && image.getAttribute('src') !== address) image.src = address;
  if (player.getAttribute('src') !== (video_url ?? null)) {
    if (video_url) player.src = video_url;
    else player.removeAttribute('src');
  }
}

export default {
  displays: {
    video: {
      html: '<figure class="video"><img alt="" hidden><video autoplay muted hidden></video><figcaption></figcaption></figure>',
      update,
    },
  },
};
