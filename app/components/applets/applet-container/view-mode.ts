import type { ViewMode } from '../../../services/applet/index.ts';
import type AppletContainer from './index.gts';

const WITHOUT_HEADER: ViewMode[] = ['secondary-header-only', 'focused', 'fullscreen'];

const hidesHeader = (mode: ViewMode) => WITHOUT_HEADER.includes(mode);

/** Controls how much of the client stays visible around the applet's page. */
export default class AppletView {
  /** How much of the client was visible around the applet before full screen. It is so again afterwards. */
  #before: ViewMode = 'normal';
  #isDriving = false;
  #endFullscreen = () => {};

  constructor(private container: AppletContainer) {}

  get mode() {
    return this.container.applet.clientViewMode;
  }

  /**
   * Changes how much of the client is visible, for example to full screen, because the applet's page has asked for it.
   */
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
    const { header, platform } = this.container;
    if (hidesHeader(to) && !hidesHeader(from)) header.hideHeader();
    if (hidesHeader(from) && !hidesHeader(to)) header.unhideHeader();
    if (to === 'fullscreen' && from !== 'fullscreen') {
      header.hideWindowControls();
      this.#endFullscreen = platform.holdFullscreen(this.container);
    }
    if (from === 'fullscreen' && to !== 'fullscreen') {
      header.unhideWindowControls();
      this.#endFullscreen();
    }
  }

  /**
   * Changes the window to full screen, or back. This takes a moment, and is repeated if the mode has changed meanwhile.
   */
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
    // The browser may have refused, because it allows full screen only right after the user has pressed something. The
    // view mode then follows the window.
    this.followWindow();
  }

  /**
   * Adapts the view mode to the window: the user may have entered or left full screen, or the browser may have refused
   * to change it.
   */
  followWindow = () => {
    const { isDestroying, isVisible, platform } = this.container;
    const isFullscreen = platform.getIsFullscreen();
    // In the phone application, `getIsFullscreen` always returns false, so it tells nothing.
    if (this.#isDriving || isDestroying || platform.isPhoneShell) return;
    if (isFullscreen === (this.mode === 'fullscreen')) return;
    if (!isFullscreen) this.change(this.#before);
    else if (isVisible) this.change('fullscreen');
  };

  /**
   * Runs when the applet ends. Leaves full screen, and shows the client's header and window buttons again if the
   * applet's view mode has hidden them.
   */
  end() {
    const { applet } = this.container;
    this.adaptFrame(this.mode, 'normal');
    applet.clientViewMode = 'normal';
  }
}
