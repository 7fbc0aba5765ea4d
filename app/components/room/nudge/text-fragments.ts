interface TextFragment {
  text: string;
  /** The address that a click on this fragment opens. */
  link?: string;
}

const ADDRESS = /^https?:\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|]$/i;

/** The backend writes links inside a text as `[label|address]`. */
export function textFragments(text: string): TextFragment[] {
  return text.split(/[[\]]/).flatMap((piece) => {
    const [label = '', link, ...more] = piece.split('|');
    if (link && more.length === 0 && ADDRESS.test(link)) return { text: label, link };
    return piece ? { text: piece } : [];
  });
}
