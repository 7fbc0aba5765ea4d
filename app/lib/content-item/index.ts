import { tracked } from '@glimmer/tracking';
import type CloudService from '../../services/cloud/index.ts';
import type PlatformService from '../../services/platform/index.ts';
import type { OpaqueFile } from '../../services/platform/index.ts';
import type PlayContentService from '../../services/play-content/index.ts';
import { VideoTypes, type VideoSubType } from '../enums/index.ts';
import Logger from '../logger/index.ts';
import { blobToDataUrl } from '../util/blobToDataUrl.ts';
import { formatSeconds } from '../util/formatSeconds.ts';
import { getImageThumbnail } from '../util/getImageThumbnail.ts';
import { uuid } from '../util/uuid.ts';
import { playlistItem } from './playlist-item.ts';
import { previewOf } from './preview.ts';

/** What a saved playlist stores about the origin of an item: the client that saved it first, and its file or link. */
export interface VideoMeta {
  client_id: unknown;
  file_hash: string | null;
  path: string | null;
}

export interface VideoContent {
  type: 'url' | 'local' | 'image';
  /**
   * `processing`: the client is still preparing the item's file. `unavailable`: the client couldn't open the file that
   * a playlist names.
   */
  status: 'ready' | 'processing' | 'error' | 'unavailable';
  title?: string;
  /** The address of an item on the web, or a whole picture as a data URL. */
  url?: string;
  /** The box sends these headers when it fetches the link. They contain access tokens. */
  headers?: Record<string, string>;
  subType?: VideoSubType;
  meta?: VideoMeta;
  file?: OpaqueFile;
  mime?: string;
  /** The MD5 hash and the type of the file that the item was made from. */
  originalHash?: string;
  originalMime?: string;
  thumbnailUrl?: string;
  thumbnailDataUrl?: string;
  duration?: string;
  /** The part of its file that the item shows: "(3)" for page 3. */
  info?: string;
  index?: number;
}

type Fields = Partial<VideoContent>;

const durationText = (seconds: unknown) =>
  Number.isFinite(seconds) ? (formatSeconds([seconds], { hideHoursIfZero: true }) ?? '') : '';

/** A link, a sound, a video or a picture in a queue of content. */
export default class Video {
  static newDefault() {
    return Video.newUrl('');
  }

  static newUrl(url: string, meta?: VideoMeta) {
    const content: VideoContent = { type: VideoTypes.URL, status: 'ready', url, title: '', headers: {} };
    return new Video(meta ? { ...content, meta } : content);
  }

  static newFile(fields: Fields) {
    return new Video({ type: VideoTypes.LOCAL, status: 'ready', ...fields });
  }

  static newImage(fields: Fields) {
    return new Video({ type: VideoTypes.IMAGE, status: 'ready', ...fields });
  }

  static newUnavailable(meta: VideoMeta) {
    return new Video({ type: VideoTypes.LOCAL, status: 'unavailable', meta });
  }

  static duplicate({ content }: Video) {
    if (content.status !== 'ready') throw new Error('Cannot duplicate invalid video');
    return new Video({ ...content, title: `${content.title ?? ''} - copy` });
  }

  static updateIndices(videos: readonly Video[]) {
    for (const [index, video] of videos.entries()) video.updateIndex(index);
  }

  static async updateUrlMetadata(videos: readonly Video[], cloud: CloudService) {
    await Promise.all(videos.map((video) => video.updateUrlMetadata(cloud)));
  }

  static updateVideoMetadata(videos: readonly Video[], platform: PlatformService) {
    for (const video of videos) video.updateVideoMetadata(platform);
  }

  /** The id by which the box knows the item. */
  id = uuid();
  /** Replace this record instead of changing its fields: screens notice only a new record. */
  @tracked content: VideoContent;
  logger = Logger.create(this);
  /** The small picture that the box gets for a picture, and the address of the picture from which it was made. */
  #preview?: { url: string; small: string };

  constructor(content: VideoContent) {
    this.content = content;
  }

  get isBlank() {
    return this.content.type === VideoTypes.URL && !this.content.url?.trim();
  }

  get isLocal() {
    return this.content.type === VideoTypes.LOCAL;
  }

  get isPlayable() {
    return this.content.type === VideoTypes.URL ? !this.isBlank : this.content.status === 'ready';
  }

  /** The text on the item's card. */
  get text() {
    const { status, title, type, url } = this.content;
    if (type === VideoTypes.URL) return title || (url ?? '');
    if (type === VideoTypes.IMAGE) return title ?? '';
    if (type !== VideoTypes.LOCAL) return 'Invalid file.';
    if (status === 'unavailable') return 'File not found.';
    return status === 'error' ? "We couldn't upload your file. Please try again!" : (title ?? '');
  }

  setFile(fields: Fields) {
    this.content = Video.newFile(fields).content;
  }

  setImage(fields: Fields) {
    this.content = Video.newImage(fields).content;
  }

  setUrl(url: string, title = '', headers: Record<string, string> = {}, subType?: VideoSubType) {
    this.content = { type: VideoTypes.URL, status: 'ready', url, title, headers, subType };
  }

  updateIndex(index: number) {
    if (this.content.index !== index) this.change({ index });
  }

  updateHeaders(headers: Record<string, string>) {
    this.change({ headers });
  }

  updateTitle(title: string) {
    this.refuseUnreadyFile('title');
    this.change({ title });
  }

  updateDuration(duration: string) {
    this.refusePicture('duration');
    this.refuseUnreadyFile('duration');
    this.change({ duration });
  }

  updateThumbnailDataUrl(thumbnailDataUrl: string) {
    this.refusePicture('thumbnail');
    this.refuseUnreadyFile('thumbnail');
    this.change({ thumbnailDataUrl });
  }

  async updateThumbnailUrl(cloud: CloudService, thumbnailUrl: string) {
    if (this.content.type !== VideoTypes.URL) {
      throw new Error("can't update video thumbnail url of the wrong video type");
    }
    this.change({ thumbnailUrl });
    const { blob, contentType } = await cloud.getThumbnailImage(thumbnailUrl);
    this.updateThumbnailDataUrl(await blobToDataUrl(new Blob([blob], { type: contentType })));
  }

  /**
   * Asks the backend for the duration, title and picture of a link. Links with `headers` are left out. Without an
   * answer, the item stays as it is.
   */
  async updateUrlMetadata(cloud: CloudService) {
    const { headers, type, url } = this.content;
    if (type !== VideoTypes.URL || Object.keys(headers ?? {}).length > 0) return;
    try {
      const found = await cloud.getVideoMetadata(url ?? '');
      this.updateDuration(durationText(found.duration));
      this.updateTitle(found.title ?? '');
      if (found.thumbnail) await this.updateThumbnailUrl(cloud, found.thumbnail);
    } catch (error) {
      this.logger.info('the backend knows nothing about a link', { error });
    }
  }

  /**
   * In the background, finds the duration of a local sound or video, and a picture of a video. Does nothing if the item
   * already has a picture.
   */
  updateVideoMetadata(platform: PlatformService) {
    const { file, status, thumbnailDataUrl } = this.content;
    if (!this.isLocal || status !== 'ready' || thumbnailDataUrl || !file) return;
    previewOf(file, platform, (seconds) => this.updateDuration(durationText(seconds)))
      .then((picture) => picture && this.updateThumbnailDataUrl(picture))
      .catch((error: unknown) => this.logger.warn('could not get local video thumbnail', { error }));
  }

  /** Returns the item in the form that the box expects. */
  async socketVideo(withThumbnails: boolean, thumbnailsLater: boolean) {
    const { headers = {}, mime, originalHash, originalMime, status, thumbnailDataUrl, type, url = '' } = this.content;
    const entry = { id: this.id, title: this.content.title ?? '', type };
    const preview = (thumbnail_url?: string) => (withThumbnails && thumbnail_url ? { thumbnail_url } : {});
    if (type === VideoTypes.URL) {
      return { ...entry, headers, url, ...preview(thumbnailsLater ? undefined : thumbnailDataUrl) };
    }
    if (status !== 'ready') throw new Error('attempted to play a local video which was unavailable');
    const source = { mime, original_hash: originalHash, original_mime: originalMime };
    if (type === VideoTypes.LOCAL) return { ...entry, ...source, url: '', ...preview(thumbnailDataUrl) };
    return { ...entry, ...source, url, ...preview(withThumbnails ? await this.previewOf(url) : undefined) };
  }

  private async previewOf(url: string) {
    try {
      if (this.#preview?.url !== url) this.#preview = { url, small: await getImageThumbnail(url) };
      return this.#preview.small;
    } catch (error) {
      this.logger.warn('a picture plays without its preview', { error });
      return undefined;
    }
  }

  /** Returns the item in the form in which playlists save it, or null when it can't be saved. */
  playlistItem(platform: PlatformService, playContent: PlayContentService, clientId?: unknown) {
    return playlistItem(this.content, platform, playContent, clientId);
  }

  private change(fields: Fields) {
    this.content = { ...this.content, ...fields };
  }

  private refusePicture(what: string) {
    if (this.content.type === VideoTypes.IMAGE) throw new Error(`can't update video ${what} of the wrong video type`);
  }

  private refuseUnreadyFile(what: string) {
    if (this.isLocal && this.content.status !== 'ready') {
      throw new Error(`can't update video ${what} of the wrong video status`);
    }
  }
}
