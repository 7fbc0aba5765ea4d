export type Fragment = { type: 'text'; text: string } | { type: 'link'; link: string };

/**
 * A web address. Brackets or quotation marks can stand before it, and any punctuation behind it. Chinese and Japanese
 * texts have no spaces, so there it can follow each character, and their own punctuation ends it.
 */
const WEB_LINK =
  /((?:^|[^!-~])[([{<"']*)(https?:\/\/[-+&@#/%?=~_|!:,.;a-z\d]*[-+&@#/%=~_|a-z\d])(?=[.,;:!?…)\]}>"'»›“”‘’]*(?:[\s،؛؟\u3001-\u303F\uFF01-\uFF65]|$))/gi;

function fragmentsOf(line: string): Fragment[] {
  const fragments: Fragment[] = [];
  let end = 0;
  for (const { 1: before = '', 2: link = '', index } of line.matchAll(WEB_LINK)) {
    const begin = index + before.length;
    if (begin > end) fragments.push({ type: 'text', text: line.slice(end, begin) });
    fragments.push({ type: 'link', link });
    end = begin + link.length;
  }
  if (end < line.length || end === 0) fragments.push({ type: 'text', text: line.slice(end) });
  return fragments;
}

/** Splits a message into its lines, and each line into web links and the text around them. */
export const paragraphsOf = (message: string) => message.split('\n').map(fragmentsOf);

/** Returns the first web link in a line. */
export const firstLink = (line: string) =>
  fragmentsOf(line).flatMap((fragment) => (fragment.type === 'link' ? fragment.link : []))[0];
