/*
 * Shares a captured screen from an otherwise empty page with a receiver in this process. Pressing
 * the page's button captures the screen and makes an offer, which goes with its candidates through
 * the exposed `send` to the current receiver. The receiver's messages come back through `receive`
 * on the page's `window`. The returned function can start one share after another, because `send`
 * looks up the receiver at each call.
 */
import type { Page } from '@playwright/test';
import { Receiver } from '../../peers/box/receiver.ts';

interface Bare {
  receive: (message: object) => Promise<void>;
  stop: () => void;
}

/**
 * Makes this page the baseline for shares: it has the same capture and the same kind of connection as the client, and
 * nothing else. Returns a function that presses its button, and gives the receiver of the new share.
 */
export async function makeBarePage(page: Page) {
  let receiver: Receiver | undefined;
  await page.exposeFunction('send', (message: object) => receiver?.handle(message));
  await page.goto('/');
  await page.evaluate(() => {
    const { send } = window as unknown as { send: (message: object) => void };
    let capture: MediaStream | undefined;
    let peer: RTCPeerConnection | undefined;
    const share = async () => {
      capture = await navigator.mediaDevices.getDisplayMedia({
        audio: { channelCount: 2, echoCancellation: false, noiseSuppression: false, sampleRate: 48_000 },
        video: { frameRate: { max: 30 }, height: { max: 1080 }, width: { max: 1920 } },
      });
      peer = new RTCPeerConnection({ bundlePolicy: 'max-bundle', rtcpMuxPolicy: 'require' });
      // The last event has no candidate, and is passed on as an empty string. Index 0 fits all
      // candidates, because "max-bundle" puts sound and picture on one transport.
      peer.onicecandidate = ({ candidate }) =>
        send({ type: 'ice', ice: { candidate: candidate?.candidate ?? '', sdpMLineIndex: 0 } });
      for (const track of capture.getTracks()) peer.addTrack(track, capture);
      await peer.setLocalDescription();
      send({ type: 'sdp', sdp: peer.localDescription?.sdp });
    };
    const early: RTCIceCandidateInit[] = [];
    const receive = async ({ ice, sdp }: { ice?: RTCIceCandidateInit; sdp?: string }) => {
      // The browser rejects a candidate that comes before the answer, so it waits in `early` until
      // the remote description is set.
      if (ice && !peer?.remoteDescription) early.push(ice);
      else if (ice) await peer?.addIceCandidate(ice);
      if (!sdp) return;
      await peer?.setRemoteDescription({ sdp, type: 'answer' });
      for (const candidate of early.splice(0)) await peer?.addIceCandidate(candidate);
    };
    const stop = () => {
      capture?.getTracks().forEach((track) => track.stop());
      peer?.close();
    };
    document.body.innerHTML = '<button>Share</button>';
    document.querySelector('button')?.addEventListener('click', () => void share());
    Object.assign(window, { receive, stop });
  });

  return async () => {
    const current = new Receiver({
      frame: () => {},
      lost: () => {},
      second: () => {},
      send: (message) => void page.evaluate((data) => (window as unknown as Bare).receive(data), message),
    });
    // This must come before the click, because the click leads to the offer, which goes to
    // whichever receiver is set then.
    receiver = current;
    await page.getByRole('button').click();
    const stop = async () => {
      await page.evaluate(() => (window as unknown as Bare).stop());
      current.close();
    };
    return { receiver: current, stop };
  };
}
