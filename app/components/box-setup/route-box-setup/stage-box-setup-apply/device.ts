import { tracked } from '@glimmer/tracking';

const SETUP_NETWORK = /^Duru-[a-zA-Z0-9]{6}$/;

/** Tells by the network's name whether it belongs to a new box. */
export const isDuruNetwork = (name?: string | null): name is string => Boolean(name && SETUP_NETWORK.test(name));

const withoutColons = (mac: string) => mac.replaceAll(':', '');

export const networkOf = (mac: string) => `Duru-${withoutColons(mac).slice(-6)}`;

const getMacSuffix = (text: string) => text.slice(-6).toLowerCase();

/** Returns the password for the network of a new box. The web console of the box has the same password. */
export function findWebconsolePassword(passwords: Record<string, string>, network: string, factoryPassword = '') {
  const suffix = getMacSuffix(network);
  const own = Object.entries(passwords).find(([mac]) => withoutColons(mac).toLowerCase().endsWith(suffix));
  return own?.[1] ?? factoryPassword;
}

/** A new box that the search has found. */
export class Device {
  @tracked failed = false;
  @tracked selected = false;
  /** These stay when the user deselects the box, because they may select it again. */
  @tracked notes = '';
  /** The notes in the open dialog, which the user hasn't saved yet. */
  @tracked newNotes = '';

  constructor(readonly ssid: string) {}

  /** Tells users which box this is, by the last characters of its MAC address. */
  get label() {
    return `******${getMacSuffix(this.ssid)}`;
  }
}
