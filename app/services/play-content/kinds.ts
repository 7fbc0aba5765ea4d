import { VideoTypes } from '../../lib/enums/index.ts';

export const UNKNOWN = 'application/octet-stream';
const OFFICE = 'application/vnd.openxmlformats-officedocument.presentationml';

/** The types of presentations. The backend turns such files into PDF documents. */
const PRESENTATIONS = new Set([
  'application/vnd.ms-powerpoint',
  `${OFFICE}.presentation`,
  `${OFFICE}.slideshow`,
  'application/x-cfb', // every older office document is recognised as this type, not only presentations
]);

export const isPresentation = (mime: string) => PRESENTATIONS.has(mime);
export const isAudioOrVideo = (mime: string) => /^(audio|video)\//.test(mime);

/** Tells whether boxes get a file as it is, without a conversion. This includes files of an unknown type. */
export const isMedia = (mime: string) => isAudioOrVideo(mime) || mime === UNKNOWN || mime === 'application/vnd.ms-asf';

/** Slides of the cloud drive are downloaded as an office document. */
export const downloadedAs = (mime: string) =>
  mime === 'application/vnd.google-apps.presentation' ? `${OFFICE}.presentation` : mime;

export function iconNameOf(type: string, mime = '') {
  if (type === VideoTypes.URL) return 'link';
  if (type === VideoTypes.LOCAL) return mime.startsWith('audio') ? 'audio' : 'play';
  if (type !== VideoTypes.IMAGE) return 'file';
  if (mime === 'application/pdf') return 'pdf';
  return isPresentation(mime) ? 'presentation' : 'image';
}
