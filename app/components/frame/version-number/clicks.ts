/** After so many clicks the version also tells its build. */
export const CLICKS_FOR_BUILD = 5;
