import type { SystemOperations } from '../index.ts';
import { openAppletFrame } from './applet-frame.ts';
import { openAuthPage } from './auth-page.ts';

const nothing = () => {};

async function copyTextToClipboard(text: string) {
  if (isSecureContext) return navigator.clipboard.writeText(text);

  // Pages over plain HTTP have no `navigator.clipboard`, but can copy selected text.
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position: fixed; opacity: 0';
  document.body.append(field);
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  if (!copied) throw new Error('the browser refused to copy');
}

async function mayUseCameras(areListed: boolean) {
  try {
    const { state } = await navigator.permissions.query({ name: 'camera' });
    return state === 'granted';
  } catch {
    // Some browsers can't tell whether the page may use cameras. But the client can list cameras only if it may use
    // them.
    return areListed;
  }
}

export const system: SystemOperations = {
  open: (address) => void window.open(address, '_blank', 'noopener'),
  openAuthPage,
  openAppletPage: openAppletFrame,
  openReadingPage: null,
  copyTextToClipboard,
  mayUseCameras,
  saveToShareSheet: () => Promise.resolve(),
  hidePhoneSplash: nothing,
  setOpenAtLogin: nothing,
  openDevTools: nothing,
  crashApp: nothing,
  quitApp: null,
  restartApp: nothing,
  insomnia: null,
  markActiveOnDisk: nothing,
  setRoomShortcuts: nothing,
};
