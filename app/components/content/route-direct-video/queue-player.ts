import { tracked } from '@glimmer/tracking';
import type Video from '../../../lib/content-item/index.ts';
import type VideoPlaylist from '../../../models/video-playlist.ts';
import { usePlaylist } from '../../../services/play-content/playlist-reader.ts';
import type { PlayOptions } from '../../../services/socket/display-video.ts';
import type RouteDirectVideo from './index.gts';

/** What to play, and the item to begin with. */
interface Play {
  fromStart: boolean;
  startAt?: Video;
  /** Items that have just been added. The play begins with the first of them that can be played. */
  added?: readonly Video[];
  /** An item of the wellbeing content from an outside provider. It plays beside the queue, which stays as it is. */
  wellness?: { video: Video; data: PlayOptions['wellnessData'] };
}

const isPlayable = (video: Video) => video.isPlayable;

/** Plays the queue on the room's displays, whether or not the client shows the queue. */
export default class QueuePlayer {
  fromStartLabel: string;
  fromCurrentLabel: string;

  /** Is set until the box has started the content and has got all its pictures. */
  @tracked private starting: Play | null = null;

  constructor(private screen: RouteDirectVideo) {
    this.fromStartLabel = screen.t('route_direct_video_video_queues.play_from_start_label');
    this.fromCurrentLabel = screen.t('route_direct_video_video_queues.play_from_current_label');
  }

  get isStarting() {
    return this.starting !== null;
  }

  play = (play: Play) => {
    const actionName = play.fromStart ? this.fromStartLabel : this.fromCurrentLabel;
    return this.screen.playOnDisplays(actionName, (screens) => this.start(play, screens));
  };

  /** Plays what was just added. Does nothing if none of it can be played, for example because the queue was full. */
  playAdded = (added: readonly Video[]) => {
    const startAt = added.find(isPlayable);
    if (startAt) return this.play({ fromStart: true, startAt, added });
  };

  /** Plays a saved playlist, unless the user leaves the room or plays something else before the playlist is read. */
  async playPlaylist(playlist: VideoPlaylist, screens?: number[]) {
    const { logger, notifications, playContent, socket, t } = this.screen;
    const { room } = socket;
    playContent.playlistToPlay = playlist;
    try {
      await usePlaylist(playContent, playlist, async (videos) => {
        if (playContent.playlistToPlay !== playlist || socket.room !== room) return;
        playContent.playlistToPlay = null;
        if (!videos.some(isPlayable)) {
          notifications.showWarning(t('route_direct_video.playlist_unplayable_notification'));
          return;
        }
        if (!videos.every(isPlayable)) notifications.showWarning(t('route_direct_video.playlist_files_missing'));
        await this.send(videos, 0, screens, { playlistId: playlist.id ?? undefined });
      });
    } catch (error) {
      logger.warn('failed to play playlist', { error });
      notifications.showWarning(t('route_direct_video.playlist_error_notification'));
    }
    if (playContent.playlistToPlay === playlist) playContent.playlistToPlay = null;
  }

  private async start(play: Play, screens?: number[]) {
    const { startAt, wellness } = play;
    const { logger, notifications, playContent, t } = this.screen;
    const queue = this.queueFor(play);
    const wellnessData = wellness?.data;
    playContent.playlistToPlay = null;
    this.starting = play;
    try {
      if (!queue.some(isPlayable)) throw new Error('nothing to play');
      await this.send([...queue], this.positionOf(startAt, queue), screens, { wellnessData });
    } catch (error) {
      logger.warn('could not play videos', { error });
      // Without chosen screens, a newer play takes the display of this one, which then fails. That is no error.
      const isReplaced = this.starting !== play && !screens;
      if (!isReplaced) notifications.showWarning(t('route_direct_video_video_queues.play_error_notification'));
    }
    if (this.starting === play) this.starting = null;
  }

  private async send(videos: Video[], position: number, screens?: number[], options?: PlayOptions) {
    const { playContent, socket } = this.screen;
    const { room } = socket;
    await playContent.drive.renew(videos);
    // Whoever has left the room meanwhile needs no notice.
    if (socket.room === room) await socket.displayVideoQueue(videos, position, screens, options);
  }

  private queueFor({ added = [], wellness }: Play) {
    if (wellness) return [wellness.video];
    // Older boxes always begin with the first item that they get. To begin with items that were just added, send them
    // only these items.
    return added.length > 0 && !this.screen.socket.hasPlayContentFeature ? added : this.screen.videoQueue;
  }

  /**
   * Returns the video's place among the items that can be played, because the box gets only these. Returns 0 for older
   * boxes, which always begin with the first item.
   */
  private positionOf(video: Video | undefined, queue: readonly Video[]) {
    if (!video || !this.screen.socket.hasPlayContentFeature) return 0;
    return queue.slice(0, Math.max(0, queue.indexOf(video))).filter(isPlayable).length;
  }
}
