/** The icons of the four quarters of the room's screen, in the order of the quarters' positions. */
export const QUADRANT_ICONS = [
  'display-top-left',
  'display-top-right',
  'display-bottom-left',
  'display-bottom-right',
] as const;
