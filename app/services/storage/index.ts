import { getOwner } from '@ember/owner';
import type Owner from '@ember/owner';
import { cancel, later, type Timer } from '@ember/runloop';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import config from '../../config/index.ts';
import type { BackendEntry } from '../../config/index.ts';
import { withoutPerson } from '../../lib/device-storage/stored-values.ts';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type PlatformService from '../platform/index.ts';
import { mapToSerializable, serializableToMap } from './maps.ts';
import { SETTINGS, type Settings } from './settings.ts';
import type StorageStore from './store.ts';

type Key = keyof Settings;
type MapKey = 'cached_videos' | 'device_alerts';
type Entry<Name extends MapKey> = Settings[Name][string];

/** A setting that changes many times in a row is stored this long after its first change. */
const SOON_MS = 1000;

/**
 * The settings of this device. Reads come from memory, and templates follow the changes. Each write stores the whole
 * record, and raises an event with the name of the changed setting.
 */
export default class StorageService extends createTypedEvented<Record<Key, []>>() {
  @service declare platform: PlatformService;

  @tracked content: Partial<Settings> = {};

  /**
   * While this is false, the stored settings are still being read. During the first read, each getter returns its
   * default.
   */
  isRestored = false;

  #store = getOwner(this)?.lookup('session-store:storage') as StorageStore;
  #restoring?: Promise<void>;
  /** Runs while a change of `writeSoon` isn't stored yet. */
  #soon?: Timer;

  constructor(owner: Owner) {
    super(owner);
    // Read the stored settings only after this constructor. Until then, a service that asks for the `StorageService`
    // would create a second one.
    queueMicrotask(() => void this.restore());
  }

  /** Reads the stored settings, only once. Never rejects. */
  restore(): Promise<void> {
    return (this.#restoring ??= this.#restore());
  }

  /** Reads the stored settings again, because another tab may have written them. */
  reload() {
    this.isRestored = false;
    return (this.#restoring = this.#restore());
  }

  /** Is true if the device couldn't read the stored settings at the start. */
  get isUnread() {
    return this.#store.isUnread;
  }

  /** Replaces what couldn't be read of the last user. */
  replaceUnread() {
    this.#store.replaceUnread();
    return this.forgetPerson();
  }

  /** Returns the stored value of a setting, or its default. */
  read<Name extends Key>(key: Name): Settings[Name] | (typeof SETTINGS)[Name]['standard'] {
    const value = this.content[key];
    return value === undefined ? SETTINGS[key].standard : value;
  }

  /**
   * Writes one setting; undefined removes it. `read` returns the new value at once, or after the restore if that is
   * still running. Doesn't reject when the device can't store the setting.
   */
  async write<Name extends Key>(key: Name, value: Settings[Name] | undefined) {
    // Before the restore the record is empty. Storing it then would delete all other settings.
    if (!this.isRestored) await this.restore();
    this.content = { ...this.content, [key]: value };
    const stored = this.#persist();
    this.trigger(key);
    await stored;
  }

  /**
   * Writes a setting that changes many times in a row. `read` returns the new value at once. The device stores it with
   * the next write, or after a second.
   */
  writeSoon<Name extends Key>(key: Name, value: Settings[Name]) {
    this.content = { ...this.content, [key]: value };
    this.trigger(key);
    this.#soon ??= later(() => void this.#persist(), SOON_MS);
  }

  /** Resolves with false when the device could not store the last write. */
  get isStored() {
    return this.#store.lastWrite;
  }

  /** Deletes the settings that belong to the user whose session has ended. */
  async forgetPerson() {
    if (!this.isRestored) await this.restore();
    const before = this.content;
    this.content = withoutPerson(before, SETTINGS);
    const stored = this.#persist();
    for (const key of Object.keys(before) as Key[]) if (!(key in this.content)) this.trigger(key);
    await stored;
  }

  /** Deletes every setting, on the device and in memory. */
  async clear() {
    await this.restore();
    this.#forgetSoon();
    this.content = {};
    await this.#store.clear();
  }

  getMap<Name extends MapKey>(key: Name) {
    return serializableToMap(this.content[key]) as Map<string, Entry<Name>>;
  }

  getMapValue<Name extends MapKey>(key: Name, id: string) {
    return this.getMap(key).get(id);
  }

  setMap<Name extends MapKey>(key: Name, map: Map<string, Entry<Name>>) {
    return this.write(key, mapToSerializable(map) as Settings[Name]);
  }

  async updateMapEntry<Name extends MapKey>(key: Name, id: string, value: Entry<Name>) {
    // Read the stored settings first. Until then `getMap` returns an empty map, and this setting would lose all its
    // other entries.
    if (!this.isRestored) await this.restore();
    await this.setMap(key, this.getMap(key).set(id, value));
  }

  get automaticFullscreen() {
    return this.read('automatic_fullscreen');
  }

  get automaticMinimise() {
    return this.read('automatic_minimise');
  }

  get backgroundOwners() {
    return this.read('background_owners');
  }

  get bluetoothEnabled() {
    return this.read('bluetooth_enabled');
  }

  get brimrtcEnabled() {
    return this.read('brimrtc_enabled');
  }

  get cachedVideos() {
    return this.read('cached_videos');
  }

  get consecutiveRoomJoinCount() {
    return this.read('consecutive_room_join_count');
  }

  /** Counts the user's visits to their room anew. The room itself stays known, because this may be its computer. */
  async forgetRoomHabit() {
    const { _version, room_id } = this.consecutiveRoomJoinCount;
    if (room_id === null) return;
    await this.write('consecutive_room_join_count', { _version, count: 0, dismissed_room_ids: [], room_id });
  }

  get fakeRoomConnection() {
    return this.read('fake_room_connection');
  }

  get featuresSeen() {
    return this.read('features_seen');
  }

  get ignoreExtensionOrigin() {
    return this.read('ignore_extension_origin');
  }

  get lastAnnouncementsTab() {
    return this.read('last_announcements_tab');
  }

  get locale() {
    return this.read('locale');
  }

  get localeOverride() {
    return this.read('locale_override');
  }

  get onboardingVersion() {
    return this.read('onboarding_version');
  }

  get openAtLogin() {
    return this.read('open_at_login');
  }

  get playContentOnboardingVersion() {
    return this.read('play_content_onboarding_version');
  }

  get playContentShowGridView() {
    return this.read('play_content_show_grid_view');
  }

  get preferredCameraDeviceId() {
    return this.read('preferred_camera_device_id');
  }

  get savedUsers() {
    return this.read('saved_users');
  }

  get showHiddenNudges() {
    return this.read('show_hidden_nudges');
  }

  get showSecretSettings() {
    return this.read('show_secret_settings');
  }

  get showStopAllForWhiteboardApplet() {
    return this.read('show_stop_all_for_whiteboard_applet');
  }

  get switchAudioOutput() {
    return this.read('switch_audio_output');
  }

  get timerPosition() {
    return this.read('timer_position');
  }

  get toolbarAfterSharing() {
    return this.read('toolbar_after_sharing');
  }

  get useUltimateWhiteboard() {
    return this.read('use_ultimate_whiteboard');
  }

  /** The backends that the user has added by hand. Each has one address for all of its services. */
  get backends(): BackendEntry[] {
    const addresses = this.read('backends');
    return addresses.map(({ url }) => ({ name: url, portal: url, relay: url, sync: url, url, wildcardCert: false }));
  }

  get savedUsersForBackend() {
    return this.getUsersForBackend(this.platform.backend);
  }

  getUsersForBackend(backend: string) {
    return this.savedUsers.filter((user) => user.backend === backend);
  }

  markFeatureSeen(name: string) {
    if (this.featuresSeen.includes(name)) return;
    void this.write('features_seen', [...this.featuresSeen, name]);
  }

  get isShareCameraNewFeature() {
    return this.#isNewFeature('share_camera');
  }

  get isShareWindowNewFeature() {
    return this.#isNewFeature('share_window');
  }

  get deviceAlertsSeen() {
    return this.getMap('device_alerts');
  }

  getDeviceAlert(id: string) {
    return this.getMapValue('device_alerts', id);
  }

  async clearDeviceAlerts() {
    await this.setMap('device_alerts', new Map());
    await this.write('active_device_alert_id', undefined);
  }

  #isNewFeature(name: string) {
    return config.appVersion.startsWith('3.9') && !this.featuresSeen.includes(name);
  }

  #persist() {
    this.#forgetSoon();
    return this.#store.persist(this.content);
  }

  #forgetSoon() {
    cancel(this.#soon);
    this.#soon = undefined;
  }

  async #restore() {
    try {
      this.#adopt(await this.#store.restore());
      this.logger.info('restored');
    } catch (error) {
      this.logger.warn('restore failed', { error });
      this.#adopt({});
    }
  }

  #adopt(content: Partial<Settings>) {
    this.content = content;
    this.isRestored = true;
  }
}
