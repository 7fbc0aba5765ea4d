/** So many clicks, neither more nor less, open the hidden panel. */
export const SECRET_CLICKS = 7;
