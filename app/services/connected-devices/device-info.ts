import { tracked } from '@glimmer/tracking';
import type { DeviceRecord } from '../socket/index.ts';

/** After this time in ms, a device's request to control the displays no longer counts. */
const REQUEST_LIFE_MS = 600_000;

/** Another device in the room. */
export default class DeviceInfo {
  id: string;
  name: string;
  platform?: string | null;
  isPresenter: boolean;
  remote: boolean;
  features: string[];
  /** When the device asked for control, by the clock of `performance.now()`. Is null if no request is open. */
  @tracked controlRequestedAt: number | null;

  constructor({ control_requested_ago, features, id, name, platform, presenter, remote }: DeviceRecord) {
    this.id = id ?? '';
    this.name = name ?? '';
    this.platform = platform;
    this.isPresenter = presenter ?? false;
    this.remote = remote ?? false;
    this.features = features ?? [];
    this.controlRequestedAt =
      typeof control_requested_ago === 'number' ? performance.now() - control_requested_ago : null;
  }

  get controlRequestedAgo() {
    if (this.controlRequestedAt === null) return null;
    const ago = performance.now() - this.controlRequestedAt;
    return ago > REQUEST_LIFE_MS ? null : ago;
  }

  get iconDeviceName() {
    return this.platform === 'android' || this.platform === 'ios' ? 'smartphone' : 'display';
  }
}
