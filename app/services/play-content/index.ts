import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import Holds from '../../lib/util/holds.ts';
import { resizeToTarget } from '../../lib/util/letterbox.ts';
import type { VideoContent } from '../../lib/content-item/index.ts';
import type VideoPlaylist from '../../models/video-playlist.ts';
import type CloudService from '../cloud/index.ts';
import type { CloudItem } from '../cloud/operations/content.ts';
import type CurrentUserService from '../current-user/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type { OpaqueFile } from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import type StoreService from '../store/index.ts';
import CloudDrive from './cloud-drive.ts';
import ContentQueue from './content-queue.ts';
import type { Target } from './adding.ts';
import type { PdfOptions } from './conversion.ts';
import { iconNameOf } from './kinds.ts';
import type OpenPlaylist from './open-playlist.ts';

const MEGABYTE = 1024 * 1024;

// These parts are loaded when they are needed, because only the content screen uses them.
const loadAdding = () => import('./adding.ts');
const loadConversion = () => import('./conversion.ts');
const loadCache = () => import('./cache.ts');

/**
 * The content that the user has chosen to play. It stays when the user changes the room or the screen. This service
 * also turns files into items of the queue.
 */
export default class PlayContentService extends DuruService {
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;
  @service declare store: StoreService;

  /** `forget` replaces this queue. After that, work that began earlier adds nothing that anybody sees. */
  @tracked mainQueue = new ContentQueue();
  /** The saved playlist that the queue panel shows instead of the main queue. */
  @tracked openPlaylist: OpenPlaylist | null = null;

  drive = new CloudDrive(this);

  /** The saved playlist that plays as soon as it is read, also when the user has left the content screen by then. */
  @tracked playlistToPlay: VideoPlaylist | null = null;

  /**
   * Holds the paths of cached files, so that they aren't deleted. A playlist's files are held while the playlist is
   * read, played or saved. What was cached, or found in the cache, since the page was loaded is held until the next load
   * of the page, because the user may still save it in a playlist. Files in a queue need no hold.
   */
  filesInUse = new Holds<unknown>();

  /** The queue that the queue panel shows. */
  get queue(): ContentQueue {
    return this.openPlaylist ?? this.mainQueue;
  }

  get videoQueue() {
    return this.queue.videos;
  }

  /** All items, also those of the main queue behind an open playlist. */
  get allVideos() {
    return [...this.mainQueue.videos, ...(this.openPlaylist?.videos ?? [])];
  }

  /** Forgets all content, because the next user must not find it. */
  forget() {
    this.mainQueue = new ContentQueue();
    this.openPlaylist = null;
    this.playlistToPlay = null;
    this.drive = new CloudDrive(this);
  }

  /**
   * Is true while a queue contains sounds or videos from this device. On iPhones and iPads, the client then keeps its
   * copies of the picked files when the user leaves a room.
   */
  get holdsFiles() {
    return this.allVideos.some(({ content }) => content.type === 'local');
  }

  /** Is true when a reload would lose content. Only saved playlists outlast the page. */
  get hasUnsaved() {
    return this.mainQueue.videos.length > 0 || this.openPlaylist?.isDirty === true;
  }

  get maxFileSize() {
    return (this.platform.isDesktopShell ? 2000 : 100) * MEGABYTE;
  }

  get targetWidth() {
    return this.socket.portraitMode ? 1080 : 1920;
  }

  get targetHeight() {
    return this.socket.portraitMode ? 1920 : 1080;
  }

  getIconNameByFileMeta = iconNameOf;

  resizeToTarget = resizeToTarget;

  displayQueueLimitWarning(limit = this.socket.videoLimit) {
    this.notifications.showWarning(this.intl.t('service_play_content.queue_limit_error_notification_icu', { limit }));
  }

  // Adding

  /**
   * Adds files to the queue, and resolves when all are converted. A file that can't be read or converted becomes a card
   * that says so. Files that are too large or too many are left out, with a warning.
   */
  async processFiles(files: OpaqueFile[], remainingVideoLimit: number) {
    const target = this.target;
    await (await loadAdding()).processFiles(this, target, files, remainingVideoLimit);
  }

  /** Adds items of a cloud drive to the queue. Waits for their downloads, but not for their conversion. */
  async processCloudItems(items: CloudItem[], remainingVideoLimit: number) {
    const target = this.target;
    const { processCloudItems } = await import('./cloud-items.ts');
    await processCloudItems(this, target, items, remainingVideoLimit);
  }

  /** Adds the content of a saved playlist to the main queue. */
  async addPlaylist(playlist: VideoPlaylist) {
    const target = { ...this.target, queue: this.mainQueue };
    await (await loadAdding()).addPlaylist(this, target, playlist);
  }

  /** Where the content belongs that the user chooses now. */
  private get target(): Target {
    return { limit: this.socket.videoLimit, queue: this.queue };
  }

  // Conversion

  async getFileMime(file: OpaqueFile, name: string) {
    return (await loadConversion()).getFileMime(this, file, name);
  }

  async convertPdfForPlayContent(title: string, bytes: Uint8Array, pageLimit: number, options?: PdfOptions) {
    return (await loadConversion()).convertPdf(this, title, bytes, pageLimit, options);
  }

  // Cached pictures, sounds and videos

  /** Stores `data`, such as a video, as a file in the cache. Resolves with the file's path. */
  async cacheVideo(content: Partial<VideoContent>, data: string | Uint8Array) {
    return (await loadCache()).cacheVideo(this, content, data);
  }

  async getCachedVideoData(path: string) {
    return (await loadCache()).getCachedVideoData(this, path);
  }

  /** Deletes this user's cached files, except those that are still needed. `used` are the files of saved playlists. */
  async deleteUnusedVideos(used: string[]) {
    return (await loadCache()).deleteUnusedVideos(this, used);
  }

  async deleteCachedVideos(paths: string[]) {
    return (await loadCache()).deleteCachedVideos(this, paths);
  }
}
