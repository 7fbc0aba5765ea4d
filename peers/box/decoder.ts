import wrtc from '@roamhq/wrtc';
import type { Frame } from './picture.ts';
import { Rhythm } from './rhythm.ts';

/** Sound samples up to this value count as silence. The loudest value is 32,767. */
const AUDIBLE = 100;

/** Decodes the picture and the sound of one connection. */
export class Decoder {
  frames = 0;
  firstFrameAt?: number;
  lastFrame?: Frame;
  /** The received video track, which the box can pass on to the students' devices. */
  picture?: MediaStreamTrack;
  hasAudio = false;
  video = new Rhythm();
  audio = new Rhythm();
  /** Counts the pieces of sound in which something can be heard. */
  audible = new Rhythm();

  #sinks: { stop(): void }[] = [];

  watch(track: MediaStreamTrack, onFrame: (frame: Frame) => void, onSound: () => void = () => {}) {
    if (track.kind === 'audio') {
      const sink = new wrtc.nonstandard.RTCAudioSink(track);
      this.#sinks.push(sink);
      this.hasAudio = true;
      sink.ondata = ({ samples }: { samples: Int16Array }) => {
        this.audio.beat();
        onSound();
        if (samples.some((sample) => Math.abs(sample) > AUDIBLE)) this.audible.beat();
      };
      return;
    }
    this.picture = track;
    const sink = new wrtc.nonstandard.RTCVideoSink(track);
    this.#sinks.push(sink);
    sink.onframe = ({ frame }: { frame: Frame }) => {
      this.frames += 1;
      this.firstFrameAt ??= Date.now();
      this.lastFrame = frame;
      this.video.beat();
      onFrame(frame);
    };
  }

  stop() {
    for (const sink of this.#sinks) sink.stop();
  }
}
