import type CloudClient from '../client.ts';

/** Some paths begin with the kind of whoever is signed in. */
export const userController = ({ currentUser }: CloudClient) => (currentUser.isGuest ? 'guests' : 'users');
