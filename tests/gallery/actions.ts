/** What the buttons of the gallery do. */
export const nothing = () => {};
export const wait = () => new Promise((resolve) => window.setTimeout(resolve, 2000));
