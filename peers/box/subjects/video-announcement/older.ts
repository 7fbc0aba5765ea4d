import { createSocket, type Socket as Port } from 'node:dgram';
import { once } from 'node:events';
import { createServer, type IncomingMessage } from 'node:http';
import type { types } from 'mediasoup-client';
import { RtpPacket } from 'werift';
import { isNear } from '../../../visitors.ts';
import { BrowserTransport } from '../../../media/browser-transport.ts';
import { subjectOf } from '../../../media/forwarding.ts';
import { readRtcp } from '../../../media/plain-transport.ts';
import type { Box } from '../../index.ts';
import listen, { type Socket } from '../../link.ts';
import type { Room } from '../../room.ts';
import { Player, stageOf } from './player.ts';

const PORT = 3001;

const REFUSALS = { announcement: 'Another Live Broadcast is on-going', emergency: 'Emergency is on-going' };

/** One of the two streams that the sender announces. */
interface Stream {
  /** The sender's port for reports on how well the stream arrives. */
  localRtcpPort?: number;
  rtpParameters: types.RtpParameters;
}

/**
 * Gets picture and sound as unencrypted packets. The decoder only takes encrypted packets from a connection like a
 * browser's, so this class passes them through such a connection within this program.
 */
class PlainPlayer extends Player {
  #ports: Port[] = [];
  #host: string;
  #transport?: BrowserTransport;

  constructor(room: Room) {
    super(room);
    this.#host = new URL(room.url).hostname;
  }

  /** Opens the ports to which the sender has to send. */
  async open() {
    const [V_BOX_RTP_PORT, V_BOX_RTCP_PORT, A_BOX_RTP_PORT, A_BOX_RTCP_PORT] = await Promise.all(
      Array.from({ length: 4 }, async () => {
        const port = createSocket('udp4');
        this.#ports.push(port);
        port.bind(0, this.#host);
        await once(port, 'listening');
        return port.address().port;
      }),
    );
    return { V_BOX_RTP_PORT, V_BOX_RTCP_PORT, A_BOX_RTP_PORT, A_BOX_RTCP_PORT, SENDER_RTCP_IP: this.#host };
  }

  async play(video: Stream, audio: Stream) {
    const transport = await BrowserTransport.create();
    this.#transport = transport;
    transport.connect(await this.connect(transport.description, [video.rtpParameters, audio.rtpParameters]));
    await transport.open;
    [video, audio].forEach(({ localRtcpPort, rtpParameters }, index) => {
      const [media, control] = this.#ports.slice(index * 2);
      const ssrc = rtpParameters.encodings?.[0]?.ssrc;
      let sender = '';
      media?.on('message', (data, { address }) => {
        sender = address;
        if (index === 0) this.bytes += data.length;
        transport.sendRtp(RtpPacket.deSerialize(data));
      });
      control?.on('message', (data) => readRtcp(data).forEach((packet) => transport.sendRtcp(packet)));
      transport.onRtcp((packet) => {
        if (!sender || !localRtcpPort || subjectOf(packet) !== ssrc) return;
        control?.send(packet.serialize(), localRtcpPort, sender);
      });
    });
  }

  close() {
    for (const port of this.#ports) port.close();
    this.#transport?.close();
    super.close();
  }
}

function converse({ faults, room }: Box, socket: Socket) {
  const stage = stageOf(room);
  let player: PlainPlayer | undefined;
  const answers = {
    getPorts: async () => {
      const { refusal } = stage;
      if (refusal) return { reason: REFUSALS[refusal] };
      player = new PlainPlayer(room);
      player.onEnd = () => socket.emit('player_end');
      stage.begin(player);
      return { reason: null, ...(await player.open()) };
    },
    startPlayer: async ({ audio, video }: { audio: Stream; video: Stream }) => {
      await player?.play(video, audio);
      socket.emit('player_ready');
      return {};
    },
  };
  for (const [name, answer] of Object.entries(answers)) {
    socket.on(name, (record, reply) => {
      if (faults[name]?.silent) return;
      void answer(record as { audio: Stream; video: Stream }).then(reply as (answer: object) => void);
    });
  }
  socket.on('stopPlayer', () => stage.end(player));
  socket.on('disconnect', () => stage.end(player));
}

/** Takes announcements as older boxes do: over a server of its own, and as unencrypted packets. */
export function serveOlder(box: Box) {
  const server = createServer();
  // Only log the error: another box on this address has the port already, and takes the announcements.
  server.on('error', (error) => console.warn('no announcements for older boxes:', error.message));
  const link = listen(server, {
    allowRequest: ({ headers }: IncomingMessage, answer: (refusal: string | null, isAllowed: boolean) => void) =>
      answer(null, isNear(headers)),
    serveClient: false,
  });
  link.on('connection', (socket) => converse(box, socket));
  server.listen(PORT, new URL(box.url).hostname);
  return () => {
    link.close();
    server.closeAllConnections();
    server.close();
  };
}
