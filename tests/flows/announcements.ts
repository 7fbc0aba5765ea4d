import { createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import { colourOf, type Box } from '../../peers/box/index.ts';
import { stageOf } from '../../peers/box/subjects/video-announcement/index.ts';
import { expect } from './client.ts';

/** Only one media server can run on a computer. Whoever holds this port may start it. Resolves with how to let it go. */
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

/** The displays of both. */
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

/** Part of a picture. The corners tell the camera from the screen, and a muted microphone has a sign in one of them. */
const AREAS = {
  edge: { left: 0.3, top: 0.02, width: 0.4, height: 0.05 },
  sign: { left: 0.005, top: 0.88, width: 0.003, height: 0.1 },
};

/** Waits until the display shows this colour there. */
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
