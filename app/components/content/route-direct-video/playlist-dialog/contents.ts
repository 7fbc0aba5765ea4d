import { VideoTypes } from '../../../../lib/enums/index.ts';
import type Video from '../../../../lib/content-item/index.ts';

const isLink = ({ content }: Video) => content.type === VideoTypes.URL;

/** A file of another device, which the playlist has named before. */
const isElsewhere = ({ content }: Video) => content.status === 'unavailable';

export const canKeep = (video: Video, keepsFiles: boolean) => keepsFiles || isLink(video) || isElsewhere(video);

export const countLinks = (videos: readonly Video[]) => videos.filter(isLink).length;

/** How many files the playlist would name for the first time. */
export const countNewFiles = (videos: readonly Video[]) => videos.filter((video) => !canKeep(video, false)).length;
