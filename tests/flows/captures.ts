import type { Page } from '@playwright/test';
import { expect } from './client.ts';

/** Watches what this page captures from now on. Resolves with a function that counts the tracks which still run. */
export async function watchCaptures(page: Page) {
  await page.evaluate(() => {
    const tracks: MediaStreamTrack[] = [];
    Object.assign(window, { captured: () => tracks.filter(({ readyState }) => readyState === 'live').length });
    const media = navigator.mediaDevices;
    for (const name of ['getDisplayMedia', 'getUserMedia'] as const) {
      const capture = media[name].bind(media);
      media[name] = async (wishes) => {
        const stream = await capture(wishes);
        tracks.push(...stream.getTracks());
        return stream;
      };
    }
  });
  return () => page.evaluate(() => (window as unknown as { captured: () => number }).captured());
}

/**
 * Watches the connections that this page opens from now on. `lose` loses the latest one at once; a browser would need
 * 15 s to notice. `close` ends it without an event, as browsers do when the computer falls asleep.
 */
export async function watchConnections(page: Page) {
  await page.evaluate(() => {
    const peers: RTCPeerConnection[] = [];
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        peers.push(this);
      }
    };
    const lose = () => {
      const latest = peers.at(-1);
      if (!latest) throw new Error('This page has no connection.');
      Object.defineProperty(latest, 'connectionState', { value: 'failed' });
      latest.dispatchEvent(new Event('connectionstatechange'));
    };
    const closeLatest = () => peers.at(-1)?.close();
    Object.assign(window, { closeLatest, lose });
  });
  return {
    close: () => page.evaluate(() => (window as unknown as { closeLatest: () => void }).closeLatest()),
    lose: () => page.evaluate(() => (window as unknown as { lose: () => void }).lose()),
  };
}

/**
 * Holds the next camera that this page opens: the one that it opens to be `allowed` to use cameras, or the first one
 * that is `chosen`. Then the test opens it, or refuses it and all others.
 */
export async function holdCamera(page: Page, which: 'allowed' | 'chosen') {
  interface Held {
    open?: () => void;
    refuse?: () => void;
    stream?: MediaStream;
  }
  const held = await page.evaluateHandle((isChosen) => {
    const { mediaDevices } = navigator;
    const ask = mediaDevices.getUserMedia.bind(mediaDevices);
    const state: Held = {};
    mediaDevices.getUserMedia = async (wishes) => {
      if (isChosen && !(wishes?.video as MediaTrackConstraints).deviceId) return ask(wishes);
      mediaDevices.getUserMedia = ask;
      await new Promise<void>((resolve, reject) => {
        state.open = resolve;
        state.refuse = () => {
          const error = new Error('in use elsewhere');
          mediaDevices.getUserMedia = () => Promise.reject(error);
          reject(error);
        };
      });
      return (state.stream = await ask(wishes));
    };
    return state;
  }, which === 'chosen');
  const asked = () => expect.poll(() => held.evaluate(({ open }) => Boolean(open))).toBe(true);
  return {
    asked,
    isRunning: () => held.evaluate(({ stream }) => stream?.active),
    open: async () => {
      await asked();
      await held.evaluate(({ open }) => open?.());
    },
    refuse: async () => {
      await asked();
      await held.evaluate(({ refuse }) => refuse?.());
    },
  };
}
