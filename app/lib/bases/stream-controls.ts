import type { DisplayRecord } from '../../services/socket/index.ts';
import DuruComponent from './duru-component.ts';

/** A base for screens with buttons for a running stream. The buttons follow the box's reports, not the user's press. */
export default abstract class StreamControls extends DuruComponent {
  abstract get display(): DisplayRecord | null;

  get cannotPause() {
    return !this.display || !this.socket.canPauseStream(this.display);
  }

  get cannotSetVolume() {
    return !this.display || !this.socket.canSetVolume(this.display);
  }

  get isSmooth() {
    return Boolean(this.display?.data.smoothness);
  }

  get isPrivacyModeEnabled() {
    return this.display?.data.privacy_mode ?? false;
  }

  get timerText() {
    return this.timer.showButtonTimerText ? this.timer.formattedTimeButtonText : undefined;
  }

  get timerTextColour() {
    return this.timer.styleTimerButtonText ? this.timer.timerButtonTextColour : undefined;
  }

  get camera() {
    return this.mediaDevices.preferredCamera ?? undefined;
  }

  get hasOneCamera() {
    return this.mediaDevices.availableCameras.length === 1;
  }

  labelOf = (camera: MediaDeviceInfo) => this.mediaDevices.parseCameraLabel(camera.label);

  handleCameraChange = (camera?: MediaDeviceInfo) => {
    if (camera) this.mediaDevices.selectCamera(camera);
  };

  /**
   * Takes a picture of this client's own share, so that the user can draw on it. The other buttons control the stream
   * in `display`, which can be somebody else's share.
   */
  annotate = () => {
    const { myDisplay } = this.socket;
    // The box may still name the last source.
    const isCamera = this.stream.streamer?.source.kind === 'camera';
    return myDisplay && this.platform.handleScreenshot('annotate', myDisplay.screens, null, false, isCamera);
  };

  pauseIcon = (paused: boolean) => (paused ? 'play' : 'pause');
  countdownText = (countdown: number) => (countdown ? String(countdown) : undefined);

  toggleMovieMode = () => this.ask('toggle smoothness', (display) => this.socket.toggleMovieMode(display));

  togglePrivacyMode = () => this.ask('toggle privacy mode', (display) => this.socket.togglePrivacyMode(display));

  private async ask(wish: string, request: (display: DisplayRecord) => Promise<unknown>) {
    try {
      if (this.display) await request(this.display);
    } catch (error) {
      this.logger.warn(`failed to ${wish}`, { error });
    }
  }
}
