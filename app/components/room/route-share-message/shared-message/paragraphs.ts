export type Fragment = { type: 'text'; text: string } | { type: 'link'; link: string };

/**
 * The whole word must be a web address. A word that ends with a full stop or a comma, for example, is shown as text.
 */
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

/** Splits a message into its lines, and each line into web links and the text around them. */
export const paragraphsOf = (message: string) => message.split('\n').map(fragmentsOf);
