import DuruService from '../../lib/bases/duru-service.ts';

/** Which rights macOS has granted to the client. Other systems and browsers ask when a right is used. */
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
}
