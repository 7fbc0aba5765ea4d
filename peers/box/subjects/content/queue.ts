import { Refusal } from '../../types.ts';

/** An item of a queue as clients send it. */
export interface Entry {
  id: string;
  title: string;
  type: 'url' | 'local' | 'image';
  /** A link, or the data of a picture, which may come later. Empty for a film from the user's disk. */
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

/** The items that one display plays, and the position of the current item. */
export class Queue {
  constructor(
    public entries: Entry[],
    public position: number,
    /** The number of chunks with full pictures that the client still has to send. */
    public remaining: number,
  ) {
    check(entries, position);
  }

  get current() {
    return this.entries[this.position]!;
  }

  get hasNext() {
    return this.position < this.entries.length - 1;
  }

  get hasPrevious() {
    return this.position > 0;
  }

  find(id: string) {
    return this.entries.find((entry) => entry.id === id);
  }

  /**
   * Adds pictures that didn't fit into the first request, or previews of links. Returns whether a preview is new: the
   * previews of a long document are too large to be sent to clients again with each chunk.
   */
  fill(type: string, chunk: Entry[]) {
    if (type === 'full') {
      if (this.remaining === 0) throw new Refusal('parameters', { remark: 'chunk: all have come already' });
      this.remaining -= 1;
    }
    let isNew = false;
    for (const { id, thumbnail_url, url } of chunk) {
      const entry = this.find(id);
      if (!entry) throw new Refusal('parameters', { remark: `chunk: ${id} is not in the queue` });
      if (url !== undefined) entry.url = url;
      if (thumbnail_url === undefined || thumbnail_url === entry.thumbnail_url) continue;
      entry.thumbnail_url = thumbnail_url;
      isNew = true;
    }
    return isNew;
  }

  select(position: number) {
    if (!this.entries[position]) throw new Refusal('parameters', { remark: 'the queue ends here' });
    this.position = position;
  }

  indexOf(id: unknown) {
    const index = this.entries.findIndex((entry) => entry.id === id);
    if (index < 0) throw new Refusal('parameters', { remark: 'video_id: not in the queue' });
    return index;
  }

  /** Moves an item to another position. The current item plays on, wherever it stands afterwards. */
  move(id: unknown, to: number) {
    this.#change((entries) => {
      const [entry] = entries.splice(this.indexOf(id), 1);
      if (entry) entries.splice(Math.max(0, to), 0, entry);
    });
  }

  remove(id: unknown) {
    const index = this.indexOf(id);
    if (index === this.position) throw new Refusal('parameters', { remark: 'video_id: plays now' });
    this.#change((entries) => void entries.splice(index, 1));
  }

  /** The previews by item. */
  get thumbnails() {
    return Object.fromEntries(this.entries.flatMap(({ id, thumbnail_url: url }) => (url ? [[id, url]] : [])));
  }

  describe() {
    const { current, entries, position } = this;
    const queue = entries.map(({ id, original_mime, title, type }) => ({ id, original_mime, title, type }));
    return {
      can_go_next: this.hasNext,
      can_go_previous: this.hasPrevious,
      queue,
      queue_length: entries.length,
      queue_position: position,
      title: current.title,
      video: queue[position],
      video_id: current.id,
    };
  }

  #change(change: (entries: Entry[]) => void) {
    const { current } = this;
    const entries = [...this.entries];
    change(entries);
    this.entries = entries;
    this.position = entries.indexOf(current);
  }
}
