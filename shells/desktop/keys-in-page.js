/**
 * Blocks keys that would open parts of the browser, and the keys for a reload, in a page and in each frame of it.
 * This is plain JavaScript, because the file is sent to the browser as it is.
 */
function blockKeys(isMac) {
  const isBlocked = ({ ctrlKey, key, keyCode, metaKey, shiftKey, target }) => {
    // F1 opens the browser's help. F5 is for slide shows: teachers press it while they share, and a reload ends a share.
    if (key === 'F1' || key === 'F5') return true;
    if (!(isMac ? metaKey : ctrlKey)) return false;
    if (key === 'Delete') return shiftKey; // the browser's settings, which offer to delete all that the client has stored
    // These open a new tab or window, a file, the history, the downloads, or the page's source code. In a text with
    // formats, Control-U underlines. Like the browser, go by `keyCode`: on a Cyrillic keyboard, `key` is another letter.
    const letter = String.fromCharCode(keyCode);
    if (letter === 'R') return !shiftKey; // Control-Shift-R reloads a client that is stuck
    return 'HJNOT'.includes(letter) || (letter === 'U' && !target.isContentEditable);
  };
  const guard = (event) => {
    if (isBlocked(event)) event.preventDefault();
  };
  // Listen before the page does, because it could stop the event.
  addEventListener('keydown', guard, { capture: true });
}
