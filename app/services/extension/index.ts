import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { EXTENSION_PAGE } from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import type CurrentUserService from '../current-user/index.ts';
import type FeaturesService from '../features/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type ExtensionLink from './link.ts';

/**
 * Offers Duru's extension for browsers to the user. In the desktop application, the extension can also control the
 * client.
 */
export default class ExtensionService extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare features: FeaturesService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  /** Holds the connections to the browser extension. Is null until the client first listens for them. */
  @tracked link: ExtensionLink | null = null;

  get showNotification() {
    const { isDesktopShell, wrapper } = this.platform;
    return (isDesktopShell || wrapper === 'chrome') && !this.storage.read('dismiss_extension_notification');
  }

  install() {
    this.platform.openInBrowser(EXTENSION_PAGE);
  }

  dismissPermanently() {
    return this.storage.write('dismiss_extension_notification', true);
  }

  /** Starts to listen for connections from the extension. If the client already listens, it starts anew. */
  async open() {
    const { extensionServer } = this.platform.host;
    if (!extensionServer) return this.logger.warn('tried to open server but ws was not available');
    if (!this.link) {
      const { default: Link } = await import('./link.ts');
      this.link ??= new Link(this, extensionServer);
    }
    await this.link.open.perform();
  }

  /** The state that the extension gets. It says what the extension can ask for at the moment. */
  get state() {
    const { currentUser, features, session, socket } = this;
    const connected = socket.isConnected;
    const inControl = connected && !socket.notInControl;
    return {
      authenticated: session.isAuthenticated,
      canLink: inControl && features.hasShareLink,
      canMessage: inControl && currentUser.enableShareMessage,
      canShare: connected && !socket.notStartable,
      canStop: connected && !socket.notStoppable,
      canVideo: connected && !socket.notVideoableOrWidgetable && currentUser.enableVideoDirect,
      connected,
      hasMessage: socket.hasShareMessageFeature,
      roomName: socket.room?.name ?? '',
    };
  }
}
