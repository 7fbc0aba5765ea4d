import type { CloudItem } from '../../../../../services/cloud/operations/content.ts';
import { isPresentation } from '../../../../../services/play-content/kinds.ts';

/** The icons of files by the beginning of the file's MIME type. The first entry that fits counts. */
const ICONS: [beginning: string, icon: string][] = [
  ['application/vnd.google-apps.presentation', 'google-slides'],
  ['application/pdf', 'pdf'],
  ['audio/', 'audio'],
  ['image/', 'image'],
  ['video/', 'play'],
];

export function iconOf({ mime, type }: CloudItem) {
  if (type === 'folder') return 'folder-solid';
  if (mime && isPresentation(mime)) return 'presentation';
  return ICONS.find(([beginning]) => mime?.startsWith(beginning))?.[1] ?? 'file';
}
