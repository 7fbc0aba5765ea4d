import { associateDestroyableChild, registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import { task, timeout } from 'ember-concurrency';
import type { UsbEvent } from '../../../shells/desktop/api.ts';
import type { UsbPipe } from '../platform/host/index.ts';
import { isAttachedElsewhere, readDevices, type UsbDevice } from './devices.ts';
import type UsbService from './index.ts';

const REOPEN_AFTER_MS = 5000;

interface Request {
  text: string;
  resolve: (reply: string) => void;
  reject: (reason: Error) => void;
}

/**
 * Sends requests to the program that connects the USB devices of a room to this computer. Each request waits for the
 * reply to the one before.
 */
export default class UsbProgram {
  @tracked state: 'disconnected' | 'connecting' | 'available' = 'disconnected';
  /**
   * True when the USB program on this computer is connected to the room's box, so that it can list the room's USB
   * devices. `attach` then makes one of them usable on this computer.
   */
  @tracked connectedToBox = false;
  /** The room's devices, as `refreshDevices` last found them. */
  @tracked devices: UsbDevice[] = [];

  private pending?: Request;
  private queue: Request[] = [];

  constructor(
    private readonly usb: UsbService,
    private readonly pipe: UsbPipe,
  ) {
    associateDestroyableChild(usb, this);
    registerDestructor(this, pipe.listen(this.handle));
    usb.socket.listen(this, { usb_access_lost: this.leaveBox });
  }

  private get logger() {
    return this.usb.logger;
  }

  // The link to the program

  /** Opens the link to the program, unless it is already open. */
  async open() {
    if (this.state !== 'disconnected') return;
    this.logger.info('connecting');
    this.state = 'connecting';
    let isRunning;
    try {
      isRunning = await this.pipe.open();
    } catch (error) {
      this.logger.warn('error', { error });
      this.end();
      throw error;
    }
    if (!isRunning) {
      this.state = 'disconnected';
      this.logger.warn("USB passthrough pipe missing (is DuruUSB.exe running?), don't retry until told to");
      return;
    }
    this.logger.info('connected');
    this.state = 'available';
  }

  private reopen = task({ restartable: true }, async () => {
    this.logger.info('reconnecting after delay');
    await timeout(REOPEN_AFTER_MS);
    await this.open().catch(() => {}); // `open` logs its failure, and tries again later to reach the USB program
  });

  private handle = (event: UsbEvent) => {
    if ('reply' in event) return this.handleReply(event.reply);
    this.logger.warn('disconnected', event.closed);
    this.end();
  };

  private end() {
    this.pending?.reject(new Error('lost connection'));
    for (const { reject } of this.queue.splice(0)) reject(new Error('not connected'));
    this.pending = undefined;
    this.state = 'disconnected';
    this.forgetBox();
    void this.reopen.perform();
  }

  // Requests

  private sendMessage(text: string) {
    if (this.state !== 'available') return Promise.reject(new Error('not connected'));
    // Refuse control characters: a line feed in an address would begin another request.
    if (/\p{Cc}/u.test(text)) return Promise.reject(new Error('a request must not contain control characters'));
    return new Promise<string>((resolve, reject) => {
      this.queue.push({ text, resolve, reject });
      this.sendNext();
    });
  }

  private sendNext() {
    if (this.pending) return;
    this.pending = this.queue.shift();
    if (!this.pending) return;
    const { text } = this.pending;
    this.logger.debug('sending request', { text });
    void this.pipe.send(text);
  }

  private handleReply(reply: string) {
    const { pending } = this;
    if (!pending) return this.logger.error('response without pending message');
    this.logger.debug('received response', { reply });
    this.pending = undefined;
    if (/^(FAILED|ERROR)/.test(reply)) pending.reject(new Error(reply));
    else pending.resolve(reply);
    this.sendNext();
  }

  // The devices of the room

  async connect(address: string) {
    await this.sendMessage('MANUAL HUB REMOVE ALL');
    await this.sendMessage(`MANUAL HUB ADD,${address}`);
    this.connectedToBox = this.state === 'available';
  }

  async disconnect() {
    await this.sendMessage('MANUAL HUB REMOVE ALL');
    this.forgetBox();
  }

  private forgetBox() {
    this.connectedToBox = false;
    this.devices = [];
  }

  private leaveBox = () => {
    if (this.state !== 'available') return;
    this.disconnect().catch((error: unknown) => this.logger.warn('failed to disconnect USB', { error }));
  };

  /**
   * Updates the list of the room's USB devices. Tries to take devices away from other computers that are still using
   * them.
   */
  async refreshDevices() {
    const devices = readDevices(await this.sendMessage('GET CLIENT STATE'));
    if (this.connectedToBox) this.devices = devices;
    for (const device of devices.filter(isAttachedElsewhere)) {
      this.detach(device).catch((error: unknown) => this.logger.warn('a device is still in use', { error }));
    }
  }

  async attach(device: UsbDevice) {
    if (isAttachedElsewhere(device)) await this.detach(device);
    await this.sendMessage(`USE,${device.address}`);
  }

  async detach({ address }: UsbDevice) {
    await this.sendMessage(`STOP USING,${address}`);
  }
}
