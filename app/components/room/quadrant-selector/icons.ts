/** The quarters of a split display, in the order of their positions. */
export const QUADRANT_ICONS = [
  'display-top-left',
  'display-top-right',
  'display-bottom-left',
  'display-bottom-right',
] as const;
