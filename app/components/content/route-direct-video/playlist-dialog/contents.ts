import { VideoTypes } from '../../../../lib/enums/index.ts';
import type Video from '../../../../lib/content-item/index.ts';

const isLink = ({ content }: Video) => content.type === VideoTypes.URL;

/**
 * Whether the item is a file from a saved playlist that this client can't play, for example because the file is on
 * another device.
 */
const isElsewhere = ({ content }: Video) => content.status === 'unavailable';

export const canKeep = (video: Video, keepsFiles: boolean) => keepsFiles || isLink(video) || isElsewhere(video);

export const countLinks = (videos: readonly Video[]) => videos.filter(isLink).length;

/** Counts the files, except those from a saved playlist that are unavailable here. */
export const countNewFiles = (videos: readonly Video[]) => videos.filter((video) => !canKeep(video, false)).length;
