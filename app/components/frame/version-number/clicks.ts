/** After this many clicks, the version number also shows the build. */
export const CLICKS_FOR_BUILD = 5;
