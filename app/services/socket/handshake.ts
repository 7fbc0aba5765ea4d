import { sleep } from '../../lib/util/sleep.ts';
import type SocketService from './index.ts';
import { boxFeaturesP, type Reply } from './wire.ts';

/** Before a box that didn't take a signature gets the next one. */
const PAUSE = 1000;

function storedToken({ room, storage }: SocketService) {
  const info = storage.get('room_code_token_info');
  return info && info.room_id === room?.id ? info.token : undefined;
}

function request(link: SocketService, issueToken?: boolean) {
  const { currentUser, platform, session } = link;
  const common = {
    challenge: link.signedChallenge,
    client_id: currentUser.clientId,
    features: link.supportedFeatures,
    identity: session.read('identity'),
    platform: platform.platform,
    room_code: link.roomCode ?? '',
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
      issue_room_code_token: issueToken,
      room_code_token: storedToken(link),
      token: user?.auth_token,
    },
  };
}

function accept(link: SocketService, { features, id, room_code_token }: Reply) {
  link.setStatus('connected');
  const result = boxFeaturesP(features ?? []);
  if (!result.success) link.logger.warn('skipped the features of the box', { error: result.error.display() });
  link.features = result.success ? result.value : [];
  link.id = link.currentUser.sessionId || (id as string);
  link.signedChallenge = undefined;
  link._chainBroken = false;
  if (link.currentUser.isGuest || typeof room_code_token !== 'string' || !link.room?.id) return;
  void link.storage.setUnknownProperty('room_code_token_info', { room_id: link.room.id, token: room_code_token });
}

/** Settles with whether the box should trust this device, once somebody has given the room's code. */
function askForRoomCode(link: SocketService, { has_room_code_token_support }: Reply) {
  const { isGuest } = link.currentUser;
  if (!isGuest && storedToken(link) !== undefined) {
    void link.storage.setUnknownProperty('room_code_token_info', undefined);
  }
  return new Promise<boolean | undefined>((resolve) => {
    link.trigger('need_room_code', { resolve }, !isGuest && has_room_code_token_support === true);
  });
}

async function sign({ crypto, session }: SocketService, challenge: unknown) {
  // Boxes check the signature against the identity, which the backend may still be issuing right after a sign-in.
  if (!session.read('identity')) throw new Error('no identity yet');
  const signature = await crypto.sign(new TextEncoder().encode(String(challenge)));
  return btoa(String.fromCharCode(...new Uint8Array(signature)));
}

/** Tells the box who is here, and answers what it wants to know before it lets anybody in. */
export async function sendHandshake(link: SocketService, issueToken?: boolean): Promise<void> {
  const { linkCount, signedChallenge } = link;
  const sendAgain = async (signature: string | undefined, trust?: boolean) => {
    // While the user typed the link may have gone; the next one starts with a handshake of its own.
    if (linkCount !== link.linkCount) return;
    link.signedChallenge = signature;
    await sendHandshake(link, trust);
  };

  const refusal = await link.framedSend(request(link, issueToken)).then(
    (reply) => accept(link, reply),
    (reply: Reply) => reply,
  );
  if (!refusal) return;
  const { reason } = refusal;
  link._chainBroken = reason === 'chain_broken';
  // The signature that a box has taken before it asked for its code counts for the next handshake, too.
  if (reason === 'room_code') return sendAgain(link.signedChallenge, await askForRoomCode(link, refusal));

  link.signedChallenge = undefined;
  if (reason !== 'challenge') return;
  if (signedChallenge) await sleep(PAUSE);
  const signature = await sign(link, refusal.challenge).catch((error: unknown) => {
    const party = link.currentUser.isGuest ? 'guest' : 'user';
    link.logger.error(`challenge signing error while processing ${party} handshake`, { error });
    if (linkCount === link.linkCount) link.connectAgain();
  });
  if (signature) await sendAgain(signature, false);
}
