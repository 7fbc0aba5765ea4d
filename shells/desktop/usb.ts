/** Talks to the Windows program that connects a room's USB devices to this computer. */
import { connect, type Socket } from 'node:net';
import { join } from 'node:path';
import type { HostApi, UsbEvent } from './api.ts';
import { isScripted } from './system.ts';

/**
 * The address of the program that connects the USB devices: a named pipe of Windows. When a test pretends another
 * system, it is a socket at which the test simulates the program.
 */
const PIPE = isScripted ? join(process.env.DURU_SCRIPTS ?? '', 'usb.socket') : String.raw`\\.\pipe\snclient`;

export function createUsb(tell: (event: UsbEvent) => void) {
  let pipe: Socket | undefined;

  const close = () => {
    pipe?.removeAllListeners('close').destroy();
    pipe = undefined;
  };

  const usb: HostApi['usb'] = {
    async open() {
      close();
      const opened = connect(PIPE);
      try {
        await new Promise<void>((resolve, reject) => opened.once('connect', resolve).once('error', reject));
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false;
        throw error;
      }
      pipe = opened;
      opened.on('error', () => {}); // the connection's event `close` reports errors, too
      opened.on('data', (data) => tell({ reply: data.toString() }));
      opened.on('close', (hadError) => tell({ closed: { hadError } }));
      return true;
    },
    async send(request) {
      pipe?.write(`${request}\n`);
    },
  };
  return { usb, close };
}
