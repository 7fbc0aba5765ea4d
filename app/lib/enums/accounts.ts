import { enumerate, type ValueOf } from './values.ts';

/** How an organisation's people sign in; "duru" means accounts of its own. */
export const AuthType = enumerate('classlink', 'clever', 'google', 'ldap', 'mylogin', 'saml', 'duru');
export type AuthType = ValueOf<typeof AuthType>;
