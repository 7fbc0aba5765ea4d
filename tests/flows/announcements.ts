import { createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import { colourOf, type Box } from '../../peers/box/index.ts';
import { stageOf } from '../../peers/box/subjects/video-announcement/index.ts';
import { expect } from './client.ts';

/**
 * Waits until this test may start a media server, because only one can run on a computer. To show that it is taken, the
 * test holds a port. Resolves with the function that frees the port.
 */
export async function takeTurn() {
  for (;;) {
    const server = createServer();
    const isFree = await new Promise<boolean>((resolve) => {
      server.once('error', () => resolve(false)).listen(12_818, '127.0.0.1', () => resolve(true));
    });
    if (isFree) return () => void server.close();
    await wait(500);
  }
}

export async function openAnnouncement(page: Page) {
  await page.getByRole('button', { name: 'Announcements' }).click();
  await page.getByRole('button', { name: 'Video & Audio' }).click();
}

/** Chooses the displays of both labs. */
export async function chooseLabs(page: Page) {
  await page.getByRole('button', { name: 'Add Destination' }).click();
  await page.getByLabel('Both Labs').check();
  await page.getByRole('button', { name: 'Add', exact: true }).click();
}

export async function prepareAnnouncement(page: Page) {
  await openAnnouncement(page);
  await chooseLabs(page);
}

export const startButton = (page: Page) => page.getByRole('button', { name: 'Start Video Announcement' });

export const playerOf = ({ room }: Box) => stageOf(room).player;

/**
 * Parts of a picture at the display, as fractions of its size. The colour at the edge tells the camera from the screen.
 * A muted microphone has a sign in a corner.
 */
const AREAS = {
  edge: { left: 0.3, top: 0.02, width: 0.4, height: 0.05 },
  sign: { left: 0.005, top: 0.88, width: 0.003, height: 0.1 },
};

/** Waits until the display shows this colour in this area. */
export const seesColour = (box: Box, area: keyof typeof AREAS, wanted: number[]) =>
  expect
    .poll(() => {
      const frame = playerOf(box)?.lastFrame;
      const colour = frame ? colourOf(frame, AREAS[area]) : [];
      return Math.max(...wanted.map((value, index) => Math.abs(value - (colour[index] ?? 999))));
    })
    .toBeLessThan(40);

/** Waits until one picture at the display differs from the one before. */
export async function seesMovement(box: Box) {
  const before = Buffer.from(playerOf(box)?.lastFrame?.data ?? []);
  await expect.poll(() => before.equals(playerOf(box)?.lastFrame?.data ?? before)).toBe(false);
}
