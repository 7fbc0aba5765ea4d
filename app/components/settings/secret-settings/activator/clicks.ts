/** Exactly this many clicks open the hidden panel. */
export const SECRET_CLICKS = 7;
