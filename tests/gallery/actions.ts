/** Actions for the buttons in the gallery. */
export const nothing = () => {};
export const wait = () => new Promise((resolve) => window.setTimeout(resolve, 2000));
