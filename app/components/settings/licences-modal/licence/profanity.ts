/** Some authors of free software chose drastic words for their licence. Pupils read them, too. */
const WORDS = new Set(
  'arse arsehole ass asshole bastard bitch bollocks bullshit cock crap cunt damn dick fuck fucked fucker fucking motherfucker piss pissed shit shitty slut twat wank wanker whore'.split(
    ' ',
  ),
);

/** Only whole words count: a longer one may contain them by chance. */
export const withoutProfanity = (text: string) =>
  text
    .split(/\b/)
    .map((piece) => (WORDS.has(piece.toLowerCase()) ? '*'.repeat(piece.length) : piece))
    .join('');
