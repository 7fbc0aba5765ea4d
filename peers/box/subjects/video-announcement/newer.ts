import { randomUUID } from 'node:crypto';
import type { types } from 'mediasoup-client';
import type { Connection } from '../../../media/sdp.ts';
import { isSigned } from '../../door.ts';
import type { Box } from '../../index.ts';
import type { Socket } from '../../link.ts';
import type { Fields } from '../../types.ts';
import { stageOf, type Player } from './player.ts';

const NAME = 'announcements_video_start';

interface Consumers {
  transportId: string;
  transportIceParameters: Connection['iceParameters'];
  transportIceCandidates: Connection['iceCandidates'];
  transportDtlsParameters: Connection['dtlsParameters'];
  videoConsumer: { consumerRtpParameters: types.RtpParameters };
  audioConsumer: { consumerRtpParameters: types.RtpParameters };
}

type Reply = (answer: object) => void;

/** Takes announcements as newer boxes do: the box connects with the sender's media server, as a browser does. */
export function serveNewer({ faults, room }: Box, socket: Socket) {
  const stage = stageOf(room);
  let challenge = '';
  let player: Player | undefined;

  const actions: Record<string, (body: Fields) => Promise<void> | void> = {
    init_device: ({ rtpCapabilities }) => {
      player = stage.begin();
      player.onEnd = () => socket.emit('player_end');
      socket.emit('createTransport', { rtpCapabilities });
    },
    setup_transport_and_consumer: async (body) => {
      const { audioConsumer, transportId, videoConsumer, ...transport } = body as unknown as Consumers;
      const connection = {
        iceParameters: transport.transportIceParameters,
        iceCandidates: transport.transportIceCandidates,
        dtlsParameters: transport.transportDtlsParameters,
      };
      const streams = [videoConsumer, audioConsumer].map(({ consumerRtpParameters }) => consumerRtpParameters);
      const dtlsParameters = await player?.connect(connection, streams);
      socket.emit('createConsumer', { dtlsParameters, transportId });
      await player?.isConnected;
      socket.emit('player_ready');
    },
    stop: () => stage.end(player),
  };

  socket.on(NAME, (record, reply) => {
    const data = record as Fields;
    const action = data.action as string | undefined;
    if (faults[action ?? NAME]?.silent) return;
    if (!action) {
      const { refusal } = stage;
      const reason_type = refusal === 'announcement' ? 'busy_another_announcement' : `busy_${refusal}`;
      if (refusal) return void socket.emit(NAME, { success: false, reason: 'later', reason_type });
      challenge = randomUUID();
      return void socket.emit(NAME, { success: false, reason: 'challenge', challenge });
    }
    const answer = reply as Reply;
    if (!isSigned(challenge, data)) return answer({ error_type: 'unauthenticated', remark: 'wrong signature' });
    void actions[action]?.(data.body as Fields);
    answer({});
  });
  socket.on('disconnect', () => stage.end(player));
}
