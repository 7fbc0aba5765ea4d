import { tracked } from '@glimmer/tracking';

const SETUP_NETWORK = /^Duru-[a-zA-Z0-9]{6}$/;

/** Whether a new box has opened this network, to be set up. */
export const isDuruNetwork = (name?: string | null): name is string => Boolean(name && SETUP_NETWORK.test(name));

const withoutColons = (mac: string) => mac.replaceAll(':', '');

export const networkOf = (mac: string) => `Duru-${withoutColons(mac).slice(-6)}`;

export const getMacSuffix = (text: string) => text.slice(-6).toLowerCase();

/** How people tell boxes apart. It stands on them, too. */
export const labelOf = (network: string) => `******${getMacSuffix(network)}`;

/** The password of the network that a new box opens, and of the console in it. */
export function findWebconsolePassword(passwords: Record<string, string>, network: string, factoryPassword = '') {
  const suffix = getMacSuffix(network);
  const own = Object.entries(passwords).find(([mac]) => withoutColons(mac).toLowerCase().endsWith(suffix));
  return own?.[1] ?? factoryPassword;
}

/** A new box within reach. */
export class Device {
  @tracked failed = false;
  @tracked isConfigured = false;
  @tracked notes = '';
  /** Not saved yet. */
  @tracked newNotes = '';

  @tracked private isSelected = false;

  constructor(readonly ssid: string) {}

  get selected() {
    return this.isSelected;
  }

  /** Each choice begins with empty notes, also when the box was selected before. */
  set selected(selected: boolean) {
    this.isSelected = selected;
    this.notes = '';
  }

  get label() {
    return labelOf(this.ssid);
  }
}
