/** The announcement covers everything else on the display. */
export default {
  over: {
    html: '<section class="video-announcement"><canvas data-picture="video-announcement"></canvas></section>',
    update: (element, { pictures }) => {
      element.hidden = !pictures.includes('video-announcement');
    },
  },
};
