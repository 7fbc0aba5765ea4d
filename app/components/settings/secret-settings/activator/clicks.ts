/** A burst of exactly this many clicks opens the hidden panel. */
export const SECRET_CLICKS = 7;
