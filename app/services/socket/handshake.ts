import { ClientFeature } from '../../lib/enums/index.ts';
import { atMost } from '../../lib/util/inTime.ts';
import { latinDigits } from '../../lib/util/latinDigits.ts';
import { sleep } from '../../lib/util/sleep.ts';
import { anyListP, defaultP, objectP, stringP, type Validated } from '../../lib/validation/index.ts';
import type { Reply } from './framing.ts';
import type Link from './link.ts';
import { tolerantListP } from '../../lib/validation/tolerant.ts';

const boxFeaturesP = tolerantListP(
  objectP({ endpoint: stringP, versions: defaultP<unknown[], unknown[]>([], anyListP) }),
);
/** A request that the box understands, with the versions of it that the box knows. */
export type BoxFeature = Validated<typeof boxFeaturesP>[number];

const NOT_OFFERED = new Set<ClientFeature>(['local_video_tcp', 'local_video_websockets', 'no_stream_audio']);

/** The features that this client reports when it connects to a box. */
export function supportedFeatures(canOpenPorts: boolean): ClientFeature[] {
  const localVideo = canOpenPorts ? 'local_video_tcp' : 'local_video_websockets';
  return Object.values(ClientFeature)
    .filter((feature) => !NOT_OFFERED.has(feature))
    .flatMap((feature) => (feature === 'local_video_webrtc' ? [localVideo, feature] : feature));
}

/**
 * The pause before the client signs again. A box that refuses a signature sends a new challenge at once, so client and
 * box would otherwise go on without a break.
 */
const PAUSE_MS = 1000;
/** How long the client waits for a new identity before it signs with the old one. */
const RENEWAL_MS = 3000;

function storedToken({ room, storage }: Link) {
  const info = storage.read('room_code_token_info');
  return info && info.room_id === room?.id ? info.token : undefined;
}

function request(link: Link) {
  const { currentUser, platform, session } = link;
  const common = {
    challenge: link.signedChallenge,
    client_id: currentUser.clientId,
    features: link.supportedFeatures,
    identity: session.read('identity'),
    platform: platform.platform,
    room_code: latinDigits(link.roomCode?.trim() ?? ''),
    session_id: currentUser.sessionId,
    stream: platform.streamType,
  };
  const { guest, user } = currentUser;
  if (guest) {
    const { authentication_token, code, name } = guest;
    return { eventName: 'handshake_guest', requestData: { ...common, code, name, token: authentication_token } };
  }
  return {
    eventName: 'handshake',
    requestData: {
      ...common,
      email: user?.email,
      issue_room_code_token: link.wantsTrust,
      room_code_token: storedToken(link),
      token: user?.auth_token,
    },
  };
}

function accept(link: Link, { features, id, room_code_token }: Reply) {
  link.setStatus('connected');
  const result = boxFeaturesP(features ?? []);
  if (!result.success) link.logger.warn('skipped the features of the box', { error: result.error.display() });
  link.features = result.success ? result.value : [];
  link.id = link.currentUser.sessionId || (id as string);
  link.signedChallenge = undefined;
  link._chainBroken = false;
  link.wantsTrust = false;
  if (link.currentUser.isGuest || typeof room_code_token !== 'string' || !link.room?.id) return;
  void link.storage.write('room_code_token_info', { room_id: link.room.id, token: room_code_token });
}

/**
 * Asks for the room's code. Resolves with true when the box should trust this device from now on, and with undefined
 * when the client has remembered the code, so that the user wasn't asked.
 */
function askForRoomCode(link: Link, { has_room_code_token_support }: Reply) {
  const { isGuest } = link.currentUser;
  if (!isGuest && storedToken(link) !== undefined) {
    void link.storage.write('room_code_token_info', undefined);
  }
  return new Promise<boolean | undefined>((resolve) => {
    link.trigger('need_room_code', { resolve }, !isGuest && has_room_code_token_support === true);
  });
}

/** Signs the box's challenge. This proves that the client has the private key which belongs to its identity. */
export async function sign({ crypto, currentUser, session }: Link, challenge: unknown) {
  // The box checks the signature against the client's identity. Right after a sign-in, the backend may not have issued
  // one yet.
  if (!session.read('identity')) await currentUser.checkIdentity();
  if (!session.read('identity')) throw new Error('no identity yet');
  const signature = await crypto.sign(new TextEncoder().encode(String(challenge)));
  return btoa(String.fromCharCode(...new Uint8Array(signature)));
}

/** Tells the box who the user is. Sends the handshake again when the box asks for a signature or the room's code. */
export async function sendHandshake(link: Link): Promise<void> {
  const { linkCount, signedChallenge } = link;
  const isSameLink = () => linkCount === link.linkCount;
  const sendAgain = async (signature: string | undefined) => {
    // The connection may have dropped while the user typed the room's code, or while the client signed the box's
    // challenge. Send nothing then, because the new connection sends its own handshake.
    if (!isSameLink()) return;
    link.signedChallenge = signature;
    await sendHandshake(link);
  };

  const refusal = await link.framedSend(request(link)).then(
    (reply) => accept(link, reply),
    (reply: Reply) => reply,
  );
  if (!refusal) return;
  const { reason } = refusal;
  link._chainBroken = reason === 'chain_broken';
  if (reason === 'room_code') {
    link.wantsTrust = false;
    link.wantsTrust = await askForRoomCode(link, refusal);
    // The box wants the signature and the room's code in one message, so send the accepted signature again.
    return sendAgain(link.signedChallenge);
  }

  link.signedChallenge = undefined;
  if (reason === 'unauthenticated') await link.checkSession();
  if (reason !== 'challenge') return;
  if (signedChallenge) await sleep(PAUSE_MS);
  // The box refuses an identity that has expired, as after the holidays. Without internet, the old one may still do.
  else if (!link.currentUser.identityIsValid) await atMost(link.currentUser.checkIdentity(), RENEWAL_MS);
  const signature = await sign(link, refusal.challenge).catch((error: unknown) => {
    // If the connection has ended meanwhile, it doesn't matter that the signing has failed.
    if (!isSameLink()) return;
    const party = link.currentUser.isGuest ? 'guest' : 'user';
    link.logger.error(`challenge signing error while processing ${party} handshake`, { error });
    link.connectAgain();
  });
  if (signature) await sendAgain(signature);
}
