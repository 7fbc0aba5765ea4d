import { enumerate, type ValueOf } from './values.ts';

/**
 * The way in which an organisation's users sign in. "duru" means with an email address and a password of this service.
 */
export const AuthType = enumerate('classlink', 'clever', 'google', 'ldap', 'mylogin', 'saml', 'duru');
export type AuthType = ValueOf<typeof AuthType>;
