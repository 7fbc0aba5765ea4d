/**
 * Blocks keys that would open parts of the browser, in a page and in each frame of it.
 * This is plain JavaScript, because the file is sent to the browser as it is.
 */
function blockKeys({ isMac }) {
  const isBlocked = ({ ctrlKey, key, keyCode, metaKey, shiftKey, target }) => {
    // In a frame, the host couldn't tell these keys from Control-Shift-R, which always reloads. But they also start
    // slide shows, so users press them by accident.
    if (key === 'F5') return globalThis !== top && (ctrlKey || shiftKey);
    if (key === 'F1') return true; // the browser's help
    if (!(isMac ? metaKey : ctrlKey)) return false;
    if (key === 'Delete') return shiftKey; // the browser's settings, which offer to delete all that the client has stored
    // These open a new tab or window, a file, the history, the downloads, or the page's source code. In a text with
    // formats, Control-U underlines. Like the browser, go by `keyCode`: on a Cyrillic keyboard, `key` is another letter.
    const letter = String.fromCharCode(keyCode);
    return 'HJNOT'.includes(letter) || (letter === 'U' && !target.isContentEditable);
  };
  // Listen before the page does, because it could stop the event.
  addEventListener('keydown', (event) => isBlocked(event) && event.preventDefault(), { capture: true });
}
