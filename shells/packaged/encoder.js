/**
 * Simulates the program that encodes the screen, because today's browsers can't run it. This script answers the
 * messages that the page sends to the program, and keeps them in `received`. This is plain JavaScript, because the file
 * is sent to the browser as it is.
 */
function play(module) {
  const say = (data) => module.dispatchEvent(new MessageEvent('message', { data }));
  module.received = [];
  module.postMessage = (message) => {
    module.received.push(message);
    say({ name: 'log', message: message.command });
  };
  module.dispatchEvent(new Event('load'));
  say({ name: 'video_profiles', profiles: { vp8: {} } });
}

new MutationObserver(() => {
  const module = document.querySelector('embed[type="application/x-pnacl"]');
  if (module && !module.received) play(module);
}).observe(document, { childList: true, subtree: true });
