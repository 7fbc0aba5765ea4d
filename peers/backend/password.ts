/** All people of the development schools have this password. */
export const PASSWORD = 'classroom';
