/**
 * Plays the program that encodes the screen, since no browser of today runs it: takes its place in the page, answers its
 * messages, and keeps them in `received`. Plain JavaScript, because it is sent to the browser as it stands here.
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
