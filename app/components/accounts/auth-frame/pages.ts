import { AuthType } from '../../../lib/enums/index.ts';
import { path } from '../../../services/cloud/request.ts';

export type AuthMode = 'login' | 'logout' | 'link';

interface Page {
  type: string;
  mode: AuthMode;
  path: (organisationId: string) => string;
  /** When the page has done its work, it sends the client a message that contains this text. */
  answer: string;
  /**
   * Whether the address tells this sign-in page, by `source=client`, that it opens in the client. In a browser outside
   * of the client, the page always gets `source=client_external` instead.
   */
  hasSource?: boolean;
  /** Is true if the address of the page gets the user's e-mail address and token. */
  hasUser?: boolean;
}

const PAGES: Page[] = [
  {
    type: AuthType.CLASSLINK,
    mode: 'login',
    path: (id) => path`users/classlink/${id}`,
    answer: 'classlink-login',
    hasSource: true,
  },
  {
    type: AuthType.CLEVER,
    mode: 'login',
    path: (id) => path`users/clever/${id}`,
    answer: 'clever-login',
    hasSource: true,
  },
  {
    type: AuthType.MYLOGIN,
    mode: 'login',
    path: (id) => path`users/mylogin/${id}`,
    answer: 'mylogin-login',
    hasSource: true,
  },
  { type: AuthType.GOOGLE, mode: 'login', path: (id) => path`users/google/${id}`, answer: 'google-login' },
  { type: AuthType.SAML, mode: 'login', path: (id) => path`users/saml/${id}`, answer: 'saml-login' },
  { type: AuthType.SAML, mode: 'logout', path: (id) => path`users/saml_logout/${id}`, answer: 'saml-logout' },
  {
    type: AuthType.GOOGLE,
    mode: 'link',
    path: () => 'users/google/integration',
    answer: 'google-link',
    hasUser: true,
  },
  {
    type: 'microsoft',
    mode: 'link',
    path: () => 'users/microsoft/integration',
    answer: 'microsoft-link',
    hasUser: true,
  },
];

export const pageFor = (mode: AuthMode, authType?: string | null) =>
  PAGES.find((page) => page.mode === mode && page.type === authType);

/** Tells whether the organisation's users sign in on a page of their identity provider. */
export const hasLoginPage = (authType?: string | null) => pageFor('login', authType) !== undefined;
