/**
 * Blocks keys that would open parts of the browser, in a page and in each frame of it. In a frame, also blocks the keys
 * for a reload, and tells the host about them.
 * This is plain JavaScript, because the file is sent to the browser as it is.
 */
function blockKeys({ channel, isMac }) {
  const tell = globalThis[channel];
  delete globalThis[channel];
  const isBlocked = ({ ctrlKey, key, keyCode, metaKey, shiftKey, target }) => {
    if (key === 'F1') return true; // the browser's help
    if (!(isMac ? metaKey : ctrlKey)) return false;
    if (key === 'Delete') return shiftKey; // the browser's settings, which offer to delete all that the client has stored
    // These open a new tab or window, a file, the history, the downloads, or the page's source code. In a text with
    // formats, Control-U underlines. Like the browser, go by `keyCode`: on a Cyrillic keyboard, `key` is another letter.
    const letter = String.fromCharCode(keyCode);
    return 'HJNOT'.includes(letter) || (letter === 'U' && !target.isContentEditable);
  };
  const isReload = ({ ctrlKey, key, keyCode, metaKey }) => key === 'F5' || (keyCode === 82 && (ctrlKey || metaKey));
  const guard = (event) => {
    if (isBlocked(event)) event.preventDefault();
    if (globalThis === top || !event.isTrusted || !isReload(event)) return;
    event.preventDefault();
    const { ctrlKey, key, metaKey, repeat, shiftKey } = event;
    if (!repeat) tell(JSON.stringify({ ctrlKey, key: key === 'F5' ? key : 'r', metaKey, shiftKey }));
  };
  // Listen before the page does, because it could stop the event.
  addEventListener('keydown', guard, { capture: true });
}
