import { Refusal } from '../../types.ts';

/** An item of a queue as clients send it. */
export interface Entry {
  id: string;
  title: string;
  type: 'url' | 'local' | 'image';
  /** A link, or a picture. The picture may come later. */
  url: string;
  headers?: Record<string, string>;
  mime?: string;
  original_hash?: string;
  original_mime?: string;
  thumbnail_url?: string;
}

const TYPES = ['url', 'local', 'image'];

function check(entries: Entry[], position: number) {
  const isKnown = ({ id, title, type, url }: Entry) =>
    [id, title, url].every((text) => typeof text === 'string') && TYPES.includes(type);
  const wrong = entries?.find((entry) => !isKnown(entry));
  if (wrong) throw new Refusal('parameters', { remark: `queue: no item of a known type: ${wrong.id}` });
  if (!entries?.[position]) throw new Refusal('parameters', { remark: 'queue_position: outside the queue' });
}

/** What one display plays. */
export class Queue {
  constructor(
    public entries: Entry[],
    public position: number,
    /** Full chunks that the client has still to send. */
    public remaining: number,
  ) {
    check(entries, position);
  }

  find(id: string) {
    return this.entries.find((entry) => entry.id === id);
  }

  /** Takes pictures that didn't fit into the first request, or only the previews of links. */
  fill(type: string, chunk: Entry[]) {
    if (type === 'full') {
      if (this.remaining === 0) throw new Refusal('parameters', { remark: 'chunk: all have come already' });
      this.remaining -= 1;
    }
    for (const { id, thumbnail_url, url } of chunk) {
      const entry = this.find(id);
      if (!entry) throw new Refusal('parameters', { remark: `chunk: ${id} is not in the queue` });
      if (url !== undefined) entry.url = url;
      if (thumbnail_url !== undefined) entry.thumbnail_url = thumbnail_url;
    }
  }

  /** The data of the display. A picture itself is fetched from the box. */
  describe() {
    const { entries, position } = this;
    const queue = entries.map(({ id, original_mime, title, type }) => ({ id, original_mime, title, type }));
    const current = entries[position];
    return {
      can_go_next: position < entries.length - 1,
      can_go_previous: position > 0,
      playing: current?.type !== 'image',
      queue,
      queue_length: entries.length,
      queue_position: position,
      ready: Boolean(current?.url),
      title: current?.title,
      video: queue[position],
      video_id: current?.id,
      video_url: current?.type === 'url' ? current.url : undefined,
    };
  }
}
