import { tracked } from '@glimmer/tracking';
import type { DeviceRecord } from '../socket/index.ts';

/** The time in ms after which a device's request to control the displays is forgotten, if nobody has answered it. */
const REQUEST_LIFE = 600_000;

/** Another device in the room. */
export default class DeviceInfo {
  id: string;
  name: string;
  platform?: string | null;
  isPresenter: boolean;
  remote: boolean;
  features: string[];
  /** The time of the request on the clock of `performance.now()`, or null when the device hasn't asked for control. */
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
    return ago > REQUEST_LIFE ? null : ago;
  }

  get iconDeviceName() {
    return this.platform === 'android' || this.platform === 'ios' ? 'smartphone' : 'display';
  }
}
