import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type CurrentUserService from '../current-user/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type UsbProgram from './program.ts';

/** Lets this computer use the USB devices of the room. A program that is installed beside the client connects them. */
export default class UsbService extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;

  /** Controls the program that connects the devices. Is null at first, and stays null where that program can't run. */
  @tracked program: UsbProgram | null = null;

  protected created() {
    this.start().catch((error: unknown) => this.logger.warn('the USB program could not be used', { error }));
  }

  private async start() {
    const { usb } = this.platform.host;
    if (!usb || !this.isSupported) return;
    const { default: UsbProgram } = await import('./program.ts');
    this.program = new UsbProgram(this, usb);
    await this.program.open();
  }

  get isSupported() {
    const { isPortable, isWindowsArm, platform } = this.platform;
    return platform === 'windows' && !isWindowsArm && !isPortable;
  }

  get isAvailable() {
    return this.program?.state === 'available';
  }

  /** Tells whether this client has access to the room's USB devices. Only one presenter at a time has it. */
  get hasUsbAccess() {
    return this.socket.usbAccess?.sessionId === this.currentUser.sessionId;
  }

  get isConnectedToBox() {
    return this.hasUsbAccess && this.isAvailable && Boolean(this.program?.connectedToBox);
  }

  async disconnect() {
    await this.program?.disconnect();
  }
}
