import wrtc from '@roamhq/wrtc';
import type { types } from 'mediasoup-client';
import { consumeTracks } from '../../../media/track-consumer.ts';
import type { Connection } from '../../../media/sdp.ts';
import { Decoder } from '../../decoder.ts';
import type { Room } from '../../room.ts';
import { perRoom } from '../../subject.ts';

/** The id under which the display page gets the announcement's picture. */
const PICTURE = 'video-announcement';

/** Decodes one live announcement and shows it on the displays. */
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

  /** Connects with a transport that sends these streams. Returns the encryption parameters that the transport needs. */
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
  /** Set by tests: the box refuses announcements, as if it were showing another one. */
  isTaken = false;

  constructor(private room: Room) {}

  /** Why this box can't take an announcement now. Undefined when it can. */
  get refusal() {
    if (this.room.state.emergency) return 'emergency';
    return this.isTaken || this.player ? 'announcement' : undefined;
  }

  begin(player = new Player(this.room)) {
    this.player?.close();
    this.player = player;
    return player;
  }

  /**
   * Ends this announcement, unless it has ended already. Tests call this, too, as if somebody had ended the
   * announcement in the school's portal.
   */
  end(player = this.player) {
    if (!player || player !== this.player) return;
    this.player = undefined;
    player.close();
  }
}

export const stageOf = perRoom((room) => new Stage(room));
