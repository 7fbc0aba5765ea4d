import { tracked } from '@glimmer/tracking';
import type { DeviceRecord } from '../socket/index.ts';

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
    return this.controlRequestedAt === null ? null : performance.now() - this.controlRequestedAt;
  }

  get iconDeviceName() {
    return this.platform === 'android' || this.platform === 'ios' ? 'smartphone' : 'display';
  }
}
