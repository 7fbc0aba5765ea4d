/** One for all, since nobody has a secret here. */
export const PASSWORD = 'classroom';
