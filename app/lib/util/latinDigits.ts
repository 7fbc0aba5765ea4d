/** Arabic, Persian and Japanese keyboards write digits of their own. The last four bits of each are its value. */
export const latinDigits = (text: string) =>
  text.replace(/[\u0660-\u0669\u06F0-\u06F9\uFF10-\uFF19]/g, (digit) => String(digit.charCodeAt(0) & 15));
