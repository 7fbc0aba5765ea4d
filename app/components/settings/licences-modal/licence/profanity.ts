/** The client masks these swear words in the texts of licences. */
const WORDS = new Set(
  'arse arsehole ass asshole bastard bitch bollocks bullshit cock crap cunt damn dick fuck fucked fucker fucking motherfucker piss pissed shit shitty slut twat wank wanker whore'.split(
    ' ',
  ),
);

/** Masks whole words only, because a longer word may contain a swear word by chance. */
export const withoutProfanity = (text: string) =>
  text
    .split(/\b/)
    .map((piece) => (WORDS.has(piece.toLowerCase()) ? '*'.repeat(piece.length) : piece))
    .join('');
