/*
 * Passes the picture of one stream on the displays on to students' devices over WebRTC. `follow`
 * chooses the stream and makes a producer of it. Each device that wants to watch first gets a
 * transport from `prepare`, and then a consumer of that producer from `start`. Clients reach these
 * steps through a table of message types, and one `Livestream` per room holds the state between
 * them.
 */
import wrtc from '@roamhq/wrtc';
import type { RTCDtlsParameters } from 'werift';
import { BrowserTransport } from '../../media/browser-transport.ts';
import { rtpCapabilities } from '../../media/codecs.ts';
import { Consumer, type Producer } from '../../media/forwarding.ts';
import { produceTrack } from '../../media/track-producer.ts';
import type { Receiver } from '../receiver.ts';
import type { Room } from '../room.ts';
import { perRoom, type Subject } from '../subject.ts';
import { Refusal, type Device } from '../types.ts';

/** The connection of a device that watches the stream, or waits for it. */
interface Viewer {
  transport: BrowserTransport;
  /**
   * Missing while the device only waits. `count` and the limit look at this field, so waiting
   * devices take up no place.
   */
  consumer?: Consumer;
}

/** Passes a stream on the displays on to the students' devices. */
class Livestream {
  allowsAll = false;
  /** The number of devices that can watch at once. */
  capacity = Infinity;
  isFrozen = false;
  viewers = new Map<string, Viewer>();
  producer?: Producer;
  displayId = '';

  /**
   * The receiver chosen last. It is set before its producer exists, so that calls of `follow` that
   * overlap can see whether their choice still holds.
   */
  #source?: Receiver;
  #peer?: RTCPeerConnection;

  constructor(private room: Room) {}

  /**
   * Chooses the stream to pass on: the first one on the displays, while students may watch. Called when the displays or
   * this permission have changed.
   */
  async follow() {
    const { room } = this;
    // Without permission there is nothing to choose from, so the code below ends a running stream
    // just as if its display had gone.
    const displays = this.allowsAll ? room.visibleDisplays : [];
    const display = displays.find(({ data, type }) => type === 'stream' && data.ready && !data.hibernating);
    const receiver = display && room.receivers.get(display.id);
    if (receiver !== this.#source) {
      this.#source = receiver;
      this.#end();
      if (!display || !receiver?.picture) return;
      this.displayId = display.id;
      const peer = new wrtc.RTCPeerConnection({ iceServers: [] });
      this.#peer = peer;
      const producer = await produceTrack(peer, receiver.picture);
      // While this call waited, another one or `empty` may have changed the source. Then this
      // producer is out of date and is closed without telling anybody; `#end` has already closed
      // its peer.
      if (this.#source !== receiver) return producer.close();
      this.producer = producer;
      this.isFrozen = display.data.frozen === true;
      this.#tell('start_consumer');
    } else if (display && display.data.frozen !== this.isFrozen) {
      this.isFrozen = display.data.frozen === true;
      for (const { consumer } of this.viewers.values()) if (consumer) this.resume(consumer);
      this.#tell('livestream_freeze', { freeze: this.isFrozen });
    }
  }

  /**
   * Brings a consumer in line with the freeze. A client that asks to resume a frozen stream stays
   * paused, and `follow` calls this again when the freeze ends.
   */
  resume(consumer: Consumer) {
    if (this.isFrozen) consumer.paused = true;
    else void consumer.resume();
  }

  async prepare(device: Device) {
    const transport = await BrowserTransport.create();
    // Comes after the wait, so that nothing can run between closing the old viewer and storing the
    // new one. Otherwise two requests of one device could leave a transport open that no entry
    // refers to.
    this.stop(device);
    this.viewers.set(device.id, { transport });
    return { ...transport.description, routerRtpCapabilities: rtpCapabilities };
  }

  start(device: Device) {
    const viewer = this.viewers.get(device.id);
    if (!viewer || !this.mayWatch(device)) throw new Refusal('permission');
    const { producer } = this;
    // The viewer is kept, so a student's device can ask again when 'start_consumer' announces a
    // producer.
    if (!producer) return { wait: true };
    if (this.count >= this.capacity) return { consumerLimit: true };
    viewer.consumer = new Consumer(producer, viewer.transport);
    this.#tellCount();
    // Takes the kind and parameters from the producer but the id from the consumer. The producer's
    // own id goes out as `producerId`.
    const { id, kind, rtpParameters } = { ...producer, id: viewer.consumer.id };
    return { id, kind, paused: this.isFrozen, producerId: producer.id, rtpParameters, streamId: this.displayId };
  }

  /**
   * Does nothing for a device without a viewer. The entry is deleted before the count is told, and
   * the count is told only if the device had a consumer, since it wasn't counted otherwise.
   */
  stop({ id }: Device) {
    const { consumer, transport } = this.viewers.get(id) ?? {};
    consumer?.close();
    transport?.close();
    this.viewers.delete(id);
    if (consumer) this.#tellCount();
  }

  get count() {
    return [...this.viewers.values()].filter(({ consumer }) => consumer).length;
  }

  mayWatch = ({ presenter }: Device) => presenter || this.allowsAll;

  greet(device: Device) {
    if (device.presenter) this.room.tell(device.id, 'livestream_config', { allow_all: this.allowsAll });
    else this.room.tell(device.id, 'livestream_permitted', { permitted: this.allowsAll });
  }

  /** Ends the stream for everybody, as after a power cut. */
  empty() {
    // Makes a `follow` that still waits drop its producer, and lets the next one start again even
    // with the same receiver.
    this.#source = undefined;
    this.#end();
    for (const { transport } of this.viewers.values()) transport.close();
    this.viewers.clear();
  }

  /**
   * Tells students to stop only if there was a producer, because only then were they told to
   * start. The viewers' transports stay open for the next stream.
   */
  #end() {
    if (this.producer) this.#tell('stop_consumer');
    this.producer?.close();
    this.producer = undefined;
    this.#peer?.close();
    this.#peer = undefined;
  }

  #tell(name: string, data?: object) {
    for (const { id, presenter } of this.room.devices.values()) if (!presenter) this.room.tell(id, name, data);
  }

  #tellCount() {
    for (const { id, presenter } of this.room.devices.values()) {
      if (presenter) this.room.tell(id, 'viewer_count', { viewer_count: this.count });
    }
  }
}

export const livestreamOf = perRoom((room) => new Livestream(room));

type Answer = (stream: Livestream, device: Device, payload: unknown) => object | void | Promise<object>;

const ANSWERS: Record<string, Answer> = {
  consumerSetupTransport: (stream, device) => stream.prepare(device),
  consumerConnectTransport: (stream, { id }, payload) =>
    stream.viewers.get(id)?.transport.connect(payload as RTCDtlsParameters),
  consumerStart: (stream, device) => stream.start(device),
  consumerResume: (stream, { id }) => {
    const consumer = stream.viewers.get(id)?.consumer;
    if (consumer) stream.resume(consumer);
  },
  consumerStop: (stream, device) => stream.stop(device),
};

export default {
  requests: {
    livestream_mediasoup_message: {
      must: { message_type: 'string', payload: 'record' },
      versions: [1, 1],
      answer: (room, { data: { message_type, payload }, device }) => {
        const answer = ANSWERS[String(message_type)];
        if (!answer) throw new Refusal('parameters');
        return answer(livestreamOf(room), device, payload);
      },
    },
    livestream_configure: {
      must: { allow_all: 'boolean' },
      isForPresenters: true,
      answer: (room, { data: { allow_all } }) => {
        const stream = livestreamOf(room);
        // Must be set first: `greet`, `mayWatch` and `follow` all read it. Taking the permission
        // away closes the students' viewers in the loop, and `follow` then ends the stream itself.
        stream.allowsAll = allow_all === true;
        for (const device of room.devices.values()) {
          stream.greet(device);
          if (!stream.mayWatch(device)) stream.stop(device);
        }
        void stream.follow();
      },
    },
  },
  onJoin: (room, device) => livestreamOf(room).greet(device),
  onLeave: (room, device) => livestreamOf(room).stop(device),
  onDisplays: (room) => void livestreamOf(room).follow(),
  onEmpty: (room) => livestreamOf(room).empty(),
  onReset: (room) => Object.assign(livestreamOf(room), { allowsAll: false, capacity: Infinity }),
} satisfies Subject;
