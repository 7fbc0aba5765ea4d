import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type { Right } from '../platform/host/index.ts';
import type PlatformService from '../platform/index.ts';

const NAMES: Record<Right, string> = {
  accessibility: 'Accessibility',
  camera: 'Camera',
  microphone: 'Microphone',
  screen: 'Screen Capture',
};

/**
 * The states of the client's rights on macOS, such as "authorized". Null means that the state is unknown, as on other
 * systems.
 */
export default class PermissionService extends DuruService {
  @service declare platform: PlatformService;

  @tracked private statuses: Partial<Record<Right, string>> = {};

  protected created() {
    void this.refresh();
    // The user may have changed a right in the system's settings, so read the rights again when they come back to the
    // window.
    if (this.platform.host.rights) this.platform.on('window_focus', () => void this.refresh());
  }

  async refresh() {
    const { rights } = this.platform.host;
    if (!rights) return;
    const statuses = await rights.read();
    for (const right of Object.keys(NAMES) as Right[]) {
      const status = statuses[right];
      if (status !== this.statuses[right]) this.logger.info(`access to ${NAMES[right]} is: ${status}`);
    }
    this.statuses = statuses;
  }

  getAccessibilityPermission() {
    return this.statuses.accessibility ?? null;
  }

  getCameraPermission() {
    return this.statuses.camera ?? null;
  }

  getMicrophonePermission() {
    return this.statuses.microphone ?? null;
  }

  getScreenCapturePermission() {
    return this.statuses.screen ?? null;
  }

  /** Asks the user for a right, or opens the settings of macOS. Then reads the rights again. */
  async ask(right: Right) {
    await this.platform.host.rights?.ask(right);
    await this.refresh();
  }

  /** Restarts the application on a desktop or a phone. Does nothing elsewhere. */
  restartApp() {
    void this.platform.restartApp();
  }
}
