import { tracked } from '@glimmer/tracking';
import type Video from '../../lib/content-item/index.ts';

/** A list of content to play: the main queue, or the content of an open playlist. */
export default class ContentQueue {
  @tracked videos: readonly Video[] = [];

  show(videos: readonly Video[]) {
    for (const [index, video] of videos.entries()) video.updateIndex(index);
    this.videos = videos;
  }

  /** Shows what the user has made of the content. */
  change(videos: readonly Video[]) {
    this.show(videos);
  }
}
