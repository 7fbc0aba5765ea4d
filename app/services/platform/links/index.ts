import { associateDestroyableChild } from '@ember/destroyable';
import type PlatformService from '../index.ts';
import AccountLinks from './accounts.ts';
import type { DeepLink } from './link.ts';
import RoomLinks from './rooms.ts';
import Steps from './steps.ts';

interface Intent {
  path: string | RegExp;
  /** The text in the log when the link is followed. `details` are logged with it. */
  says?: string;
  details?: (link: DeepLink, match: string) => object;
  /** The name of this kind of link in the usage event. Without a name, no event is sent. */
  command?: string;
  run: (links: Links, link: DeepLink, match: string) => Promise<unknown> | void;
  /** The text in the log when the client could not do what the link asks for. */
  fails?: string;
}

const param = ({ searchParams }: DeepLink, name: string) => searchParams.get(name) ?? '';
const urls = ({ searchParams }: DeepLink) => searchParams.getAll('url');

function parseRecord(text: string) {
  try {
    return (JSON.parse(text) ?? {}) as object;
  } catch {
    return {};
  }
}

/** What the client does for each kind of link. Only the first entry whose path matches the link is carried out. */
const INTENTS: Intent[] = [
  {
    path: /^\/login\/([a-z\d]{3,32})$/i,
    says: 'selecting org',
    details: (_link, match) => ({ subdomain: match.toLowerCase() }),
    run: ({ accounts }, _link, match) => accounts.selectOrg.perform(match.toLowerCase()),
    fails: 'selecting org threw',
  },
  { path: '/guest', says: 'guest code login', run: (links, link) => links.guestCodeLogin(link) },
  { path: '/idp_login', says: 'idp login initiated', run: (links, link) => links.idpLogin(link) },
  {
    path: '/sso_login',
    run: ({ platform }, link) => platform.trigger('sso_login', parseRecord(param(link, 'payload'))),
  },
  {
    path: '/link',
    says: 'sharing link',
    details: (link) => ({ url: param(link, 'url') }),
    command: 'link',
    run: ({ rooms }, link) => rooms.shareLink.perform(param(link, 'url')),
    fails: 'sharing link threw',
  },
  {
    path: '/pairing',
    says: 'pairing',
    command: 'pairing',
    run: ({ accounts }) => accounts.goToPairing.perform(),
    fails: 'pairing threw',
  },
  {
    path: '/play',
    says: 'playing video',
    details: (link) => ({ urls: urls(link) }),
    command: 'play',
    run: ({ rooms }, link) => rooms.playVideo.perform(urls(link)),
    fails: 'playing video threw',
  },
  {
    path: '/playlist',
    says: 'saving playlist',
    details: (link) => ({ name: param(link, 'name'), urls: urls(link) }),
    command: 'playlist',
    run: ({ rooms }, link) => rooms.savePlaylist.perform(param(link, 'name'), urls(link)),
    fails: 'saving playlist threw',
  },
  {
    path: '/share',
    says: 'sharing screen',
    command: 'share',
    run: ({ rooms }) => rooms.shareScreen.perform(),
    fails: 'share screen threw',
  },
  { path: '/stop', says: 'stopping', command: 'stop', run: ({ rooms }) => rooms.stop.perform(), fails: 'stop threw' },
  {
    path: '/video_announcements',
    says: 'going to video announcements page',
    run: ({ accounts }) => accounts.goToVideoAnnouncements.perform(),
    fails: 'video announcements threw',
  },
  {
    path: '/delete_account',
    says: 'going to delete account page',
    run: ({ accounts }) => accounts.goToDeleteAccount.perform(),
    fails: 'delete account threw',
  },
  {
    path: /^\/(\d+)$/,
    says: 'joining room',
    details: (_link, room) => ({ room }),
    command: 'room',
    run: ({ rooms }, link, short) => rooms.joinRoom.perform(short, link.searchParams.get('notify') !== 'false'),
    fails: 'joining room threw',
  },
];

function matchOf(path: string, intent: Intent) {
  if (typeof intent.path === 'string') return path === intent.path ? '' : undefined;
  return intent.path.exec(path)?.[1];
}

/** Carries out what links ask for. The browser extension can start some of the same tasks. */
export default class Links {
  private steps: Steps;
  accounts: AccountLinks;
  rooms: RoomLinks;

  constructor(readonly platform: PlatformService) {
    associateDestroyableChild(platform, this);
    this.steps = new Steps(platform);
    this.accounts = new AccountLinks(this.steps);
    this.rooms = new RoomLinks(this.steps);
  }

  /** Does what the link asks for. Resolves when this is done or has failed. It never rejects. */
  async handle(link: DeepLink) {
    const { cloud, logger } = this.platform;
    const path = link.pathname.replace(/\/$/, '');
    for (const intent of INTENTS) {
      const match = matchOf(path, intent);
      if (match === undefined) continue;
      const details = intent.details?.(link, match) ?? {};
      if (intent.says) logger.info(intent.says, details);
      if (intent.command) {
        const what = intent.command === 'room' ? { short: match } : details;
        void cloud.sendEvent('action', { command: intent.command, source: 'link', ...what });
      }
      try {
        await intent.run(this, link, match);
      } catch (error) {
        // This run was cancelled, for example because the same task has been started again.
        if (isCancelled(error)) return;
        // A link to a room also fails when the user declines to change the organisation. That is no error.
        logger[intent.command === 'room' ? 'info' : 'error'](intent.fails ?? 'link threw', { error });
      }
      return;
    }
    logger.error('unrecognised link');
  }

  async guestCodeLogin(link: DeepLink) {
    const { logger } = this.platform;
    try {
      await this.accounts.guestCodeLogin.perform(link.searchParams.get('code'));
    } catch (error) {
      if (isCancelled(error)) return;
      logger.error('guest code login failed', { error });
      this.returnToSchools();
    }
  }

  /** Without a school, the forms for signing in are of no use. Whoever is signed in stays where they are. */
  private returnToSchools() {
    const { router, session } = this.platform;
    if (!session.isAuthenticated) router.transitionTo('select-org');
  }

  async idpLogin({ searchParams }: DeepLink) {
    const { currentUser, logger, router, session } = this.platform;
    currentUser.idpLoginData = { districtId: null, partialId: null };
    if (!session.isAuthenticated) router.transitionTo('login');
    try {
      const [type, code, scope] = ['auth_type', 'code', 'scope'].map((name) => searchParams.get(name));
      await this.accounts.idpLogin.perform(type ?? null, code ?? null, scope ?? null);
      currentUser.idpLoginData = null;
    } catch (error) {
      if (isCancelled(error)) return;
      const reply = (error ?? {}) as Record<string, string | null | undefined>;
      const { clever_partial_id: partialId = null, search_clever_district_id: districtId } = reply;
      if (districtId) {
        // The link is valid, and whoever was signed in gives way. The end of their session clears `idpLoginData`.
        await session.invalidate();
        await session.cleanUp;
        // The screen "select-org" shows the schools of the district that the backend has named.
        currentUser.idpLoginData = { districtId, partialId };
        if (router.currentRouteName === 'select-org') router.refresh('select-org');
        else router.transitionTo('select-org');
        return;
      }
      currentUser.idpLoginData = null;
      logger.error('idp login threw', { error });
      this.steps.warn('service_platform.invalid_link_error_notification');
      if (!session.read('organisation')) this.returnToSchools();
    }
  }
}

const isCancelled = (error: unknown) => (error as Error | undefined)?.name === 'TaskCancelation';
