import DuruService from '../../lib/bases/duru-service.ts';

/** The rights that macOS has granted to the client: "authorized", another text, or null on other systems. */
export default class PermissionService extends DuruService {
  getAccessibilityPermission(): string | null {
    return null;
  }

  getCameraPermission(): string | null {
    return null;
  }

  getMicrophonePermission(): string | null {
    return null;
  }

  getScreenCapturePermission(): string | null {
    return null;
  }

  /** Starts the desktop application again. Other shells can't. */
  restartApp() {}
}
