import Component from '@glimmer/component';
import { action } from '@ember/object';
import { service } from '@ember/service';
import type Owner from '@ember/owner';
import type RouterService from '@ember/routing/router-service';
import type BackButtonService from '../../services/back-button/index.ts';
import type ClickService from '../../services/click/index.ts';
import type DialogService from '../../services/dialog/index.ts';
import type HeaderService from '../../services/header/index.ts';
import type IntlService from '../../services/intl/index.ts';
import type KeyboardService from '../../services/keyboard/index.ts';
import type NotificationsService from '../../services/notifications/index.ts';
import type PlatformService from '../../services/platform/index.ts';
import type ServiceWorkerService from '../../services/service-worker/index.ts';
import type SessionService from '../../services/session/index.ts';
import type ShellService from '../../services/shell/index.ts';
import type StorageService from '../../services/storage/index.ts';
import type TabLockService from '../../services/tab-lock/index.ts';
import Logger from '../logger/index.ts';
import didInsert from './did-insert.ts';
import { styleMapOf } from './style-maps.ts';

/** What every screen and widget has at hand. A service comes into being when its field is first read. */
export default class DuruComponent<Signature = unknown> extends Component<Signature> {
  @service declare backButton: BackButtonService;
  @service declare click: ClickService;
  @service declare dialog: DialogService;
  @service declare header: HeaderService;
  @service declare intl: IntlService;
  @service declare keyboard: KeyboardService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare serviceWorker: ServiceWorkerService;
  @service declare session: SessionService;
  @service declare shell: ShellService;
  @service declare storage: StorageService;
  @service declare tabLock: TabLockService;

  parentComponent = this.constructor;
  didInsert = didInsert;
  logger = Logger.create(this);

  constructor(owner: Owner, args: Component<Signature>['args']) {
    super(owner, args);
  }

  /** The text for a key of the catalogue, in the language of the moment. */
  t: IntlService['t'] = ((key: never, options: never) => this.intl.t(key, options)) as IntlService['t'];

  /** The page's own names for this component's style names; those without a style are dropped. */
  @action
  localClass(...names: (string | null | undefined | false)[]) {
    const map = styleMapOf(this.parentComponent.name);
    return names
      .flatMap((name) => (name ? name.split(' ') : []))
      .flatMap((name) => (Object.hasOwn(map, name) ? map[name] : []))
      .join(' ');
  }

  get rootLocalClass() {
    return this.localClass(this.parentComponent.name.replaceAll('_', '-'));
  }

  /** Keeps an element in a field: `<video {{this.didInsert (fn this.createRef "video")}}>`. */
  @action
  createRef(field: string, element: Element) {
    (this as Record<string, unknown>)[field] = element;
  }
}
