import type { Browser, Page } from '@playwright/test';
import { startBox, type Box } from '../../peers/box/index.ts';
import { Receiver } from '../../peers/box/receiver.ts';
import { enterRoom, ROOM, shareButton } from '../../tests/flows/client.ts';
import { calmest, inMs, newPage, serveBaseline, startClient, type Result } from './stage.ts';

const ROUNDS = 9;

/** Notes when the user has clicked, by the clock that the box reads, too. */
const watchClicks = (page: Page) =>
  page.evaluate(() => {
    const keep = ({ timeStamp }: Event) => Object.assign(window, { clickedAt: performance.timeOrigin + timeStamp });
    addEventListener('click', keep, { capture: true });
  });

const clickedAt = (page: Page) => page.evaluate(() => (window as unknown as { clickedAt: number }).clickedAt);

/** Waits until the box has got the first frame. Returns the time since the click. */
async function timeToFrame(page: Page, receiver: () => Receiver | undefined) {
  while (!receiver()?.firstFrameAt) await new Promise((resolve) => setTimeout(resolve, 20));
  return (receiver()?.firstFrameAt ?? NaN) - (await clickedAt(page));
}

/** Opens the baseline: a page with the same capture and the same kind of connection, and nothing else. */
async function openBarePage(browser: Browser, url: string) {
  const page = await newPage(browser, url);
  let receiver: Receiver | undefined;
  await page.exposeFunction('send', (message: object) => receiver?.handle(message));
  await page.goto('/');
  await watchClicks(page);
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
      peer.onicecandidate = ({ candidate }) =>
        send({ type: 'ice', ice: { candidate: candidate?.candidate ?? '', sdpMLineIndex: 0 } });
      for (const track of capture.getTracks()) peer.addTrack(track, capture);
      await peer.setLocalDescription();
      send({ type: 'sdp', sdp: peer.localDescription?.sdp });
    };
    const early: RTCIceCandidateInit[] = [];
    const receive = async ({ ice, sdp }: { ice?: RTCIceCandidateInit; sdp?: string }) => {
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
      send: (message) =>
        void page.evaluate(
          (data) => (window as unknown as { receive: (data: object) => Promise<void> }).receive(data),
          message,
        ),
    });
    receiver = current;
    await page.getByRole('button').click();
    const time = await timeToFrame(page, () => current);
    await page.evaluate(() => (window as unknown as { stop: () => void }).stop());
    current.close();
    return time;
  };
}

async function openRoom(browser: Browser, url: string, box: Box) {
  const page = await newPage(browser, url);
  await enterRoom(page);
  await shareButton(page).waitFor();
  await watchClicks(page);
  return async () => {
    await shareButton(page).click();
    const time = await timeToFrame(page, () => [...box.room.receivers.values()][0]);
    await page.getByRole('button', { exact: true, name: 'Stop' }).click();
    await page.getByText('You are sharing', { exact: true }).waitFor({ state: 'hidden' });
    return time;
  };
}

/** Measures the time from the press of Share to the first picture at the box. The browser chooses the screen itself. */
export async function measureShare(browser: Browser): Promise<Result[]> {
  const [baseline, client, box] = [await serveBaseline(), await startClient(), await startBox({ host: '127.0.0.99' })];
  const room = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (room) room.ip_address = '127.0.0.99';
  const shareBare = await openBarePage(browser, baseline.url);
  const share = await openRoom(browser, client.url, box);
  const bare: number[] = [];
  const whole: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    bare.push(await shareBare());
    whole.push(await share());
  }
  await Promise.all([baseline.close(), client.close(), box.close()]);

  const ratio = calmest(whole) / calmest(bare);
  return [
    {
      what: 'Share pressed: the box decodes the first frame',
      baseline: `${inMs(calmest(bare))}, a bare page`,
      duru: `${inMs(calmest(whole))}, ${ratio.toFixed(2)}×`,
      aim: 'at most 1.3×',
      reached: ratio <= 1.3,
    },
  ];
}
