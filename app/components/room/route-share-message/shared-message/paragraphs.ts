export type Fragment = { type: 'text'; text: string } | { type: 'link'; link: string };

/** The mark that ends a sentence doesn't belong to a link. A word with any other character around the link is no link. */
const WEB_LINK = /^https?:\/\/[-+&@#/%?=~_|!:,.;a-z\d]*[-+&@#/%=~_|a-z\d]$/i;

function fragmentsOf(line: string): Fragment[] {
  const fragments: Fragment[] = [];
  for (const word of line.split(' ')) {
    const last = fragments.at(-1);
    if (WEB_LINK.test(word)) fragments.push({ type: 'link', link: word });
    else if (last?.type === 'text') last.text += ` ${word}`;
    else fragments.push({ type: 'text', text: word });
  }
  return fragments;
}

/** A message by its lines, with the web links apart from the text around them. */
export const paragraphsOf = (message: string) => message.split('\n').map(fragmentsOf);
