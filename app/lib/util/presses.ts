/** Nobody can have read what has come by itself less than this long ago. A press would be meant for what was there before. */
export const UNREAD_MS = 500;

/** The second half of a double click would undo the first one, or press what has moved there. */
export const isSecondClick = ({ detail }: MouseEvent) => detail > 1;
