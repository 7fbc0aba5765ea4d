import wrtc from '@roamhq/wrtc';
import type { types } from 'mediasoup-client';
import { consumeTracks } from '../../../media/track-consumer.ts';
import type { Connection } from '../../../media/sdp.ts';
import { Decoder } from '../../decoder.ts';
import type { Room } from '../../room.ts';
import { perRoom } from '../../subject.ts';

/** The name of the announcement's picture on the display page. */
const PICTURE = 'video-announcement';

/** Decodes one live announcement and shows it over everything that the displays show. */
export class Player extends Decoder {
  /** The received bytes of the picture. Only counted when the packets come without encryption. */
  bytes = 0;
  /** Called once when the announcement is over for this box. */
  onEnd = () => {};

  #peer = new wrtc.RTCPeerConnection({ iceServers: [] });

  constructor(private room: Room) {
    super();
    this.#peer.ontrack = ({ track }) =>
      this.watch(track, (frame) => {
        const isFirst = this.frames === 1;
        room.pictures.set(PICTURE, frame);
        if (isFirst) room.onChange();
        room.onPicture(PICTURE);
      });
  }

  /** Returns what the sender must know before it can begin. */
  connect(connection: Connection, streams: types.RtpParameters[]) {
    return consumeTracks(this.#peer, connection, streams);
  }

  /** Resolves when the connection is ready for picture and sound. */
  get isConnected() {
    return new Promise<void>((resolve) => {
      const check = () => this.#peer.connectionState === 'connected' && resolve();
      this.#peer.addEventListener('connectionstatechange', check);
      check();
    });
  }

  close() {
    this.stop();
    this.#peer.close();
    this.room.pictures.delete(PICTURE);
    this.room.onChange();
    this.onEnd();
  }
}

/** Plays one announcement at a time. */
class Stage {
  player?: Player;
  /** Set by tests: the box refuses announcements, as if another office were sending one. */
  isTaken = false;

  constructor(private room: Room) {}

  /** The reason why this box can't take an announcement now. */
  get refusal() {
    if (this.room.state.emergency) return 'emergency';
    return this.isTaken || this.player ? 'announcement' : undefined;
  }

  begin(player = new Player(this.room)) {
    this.player?.close();
    this.player = player;
    return player;
  }

  /** Ends the announcement. The school's portal does this, too, when somebody ends the announcement there. */
  end(player = this.player) {
    if (!player || player !== this.player) return;
    this.player = undefined;
    player.close();
  }
}

export const stageOf = perRoom((room) => new Stage(room));
