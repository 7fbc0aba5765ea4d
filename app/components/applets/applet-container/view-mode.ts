import type { ViewMode } from '../../../services/applet/index.ts';
import type AppletContainer from './index.gts';

const WITHOUT_HEADER: ViewMode[] = ['secondary-header-only', 'focused', 'fullscreen'];

const hidesHeader = (mode: ViewMode) => WITHOUT_HEADER.includes(mode);

/** How much of the client stays visible around the applet's page. */
export default class AppletView {
  /** The mode to return to when the window leaves full screen. */
  #before: ViewMode = 'normal';
  #isDriving = false;

  constructor(private container: AppletContainer) {}

  get mode() {
    return this.container.applet.clientViewMode;
  }

  /** The page or the user wants another mode. */
  apply(mode: ViewMode) {
    const concernsWindow = [mode, this.mode].includes('fullscreen');
    this.change(mode);
    if (concernsWindow) void this.driveWindow();
  }

  private change(mode: ViewMode) {
    const { applet, conversation } = this.container;
    if (this.mode !== 'fullscreen') this.#before = this.mode;
    this.adaptFrame(this.mode, mode);
    applet.clientViewMode = mode;
    conversation.tell('client-view-mode-changed', { mode });
  }

  private adaptFrame(from: ViewMode, to: ViewMode) {
    const { header } = this.container;
    if (hidesHeader(to) && !hidesHeader(from)) header.hideHeader();
    if (hidesHeader(from) && !hidesHeader(to)) header.unhideHeader();
    if (to === 'fullscreen' && from !== 'fullscreen') header.hideWindowControls();
    if (from === 'fullscreen' && to !== 'fullscreen') header.unhideWindowControls();
  }

  /** The window takes a moment to change, and the page may want something else by then. */
  private async driveWindow() {
    if (this.#isDriving) return;
    this.#isDriving = true;
    const { logger, platform } = this.container;
    let wanted: boolean;
    do {
      wanted = this.mode === 'fullscreen';
      const change = wanted ? platform.enterFullscreen() : platform.exitFullscreen();
      await change.catch((error: unknown) => logger.info('the window did not change', { error }));
    } while (wanted !== (this.mode === 'fullscreen'));
    this.#isDriving = false;
    // Browsers refuse full screen unless the user has just pressed something.
    this.followWindow();
  }

  /** The user has changed the window, or it didn't change as wanted. */
  followWindow = () => {
    const { isDestroying, isVisible, platform } = this.container;
    const isFullscreen = platform.getIsFullscreen();
    // Phones show everything in full screen, and report none.
    if (this.#isDriving || isDestroying || platform.isPhoneShell) return;
    if (isFullscreen === (this.mode === 'fullscreen')) return;
    if (!isFullscreen) this.change(this.#before);
    else if (isVisible) this.change('fullscreen');
  };

  /** Gives back what the mode has hidden. */
  end() {
    const { applet, platform } = this.container;
    if (this.mode === 'fullscreen') platform.exitFullscreen().catch(() => {});
    this.adaptFrame(this.mode, 'normal');
    applet.clientViewMode = 'normal';
  }
}
