/** The icons of a split display's quarters, in the order of their positions. */
export const QUADRANT_ICONS = [
  'display-top-left',
  'display-top-right',
  'display-bottom-left',
  'display-bottom-right',
] as const;
