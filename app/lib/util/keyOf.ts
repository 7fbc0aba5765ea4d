const A = 65;
const Z = 90;
const TAKEN = 229;

/**
 * Returns the `key` of a press, and for letters the Latin one: on a Greek or Hebrew keyboard, and with Caps Lock, `key`
 * is another letter. The browser's own shortcuts go by `keyCode`, too. Returns "Process" for a key that belongs to an
 * input method, such as Escape while the user chooses a Chinese character.
 */
export function keyOf({ key, keyCode, shiftKey }: KeyboardEvent) {
  if (keyCode === TAKEN) return 'Process';
  if (keyCode < A || keyCode > Z) return key;
  const letter = String.fromCharCode(keyCode);
  return shiftKey ? letter : letter.toLowerCase();
}
