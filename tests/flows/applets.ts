import type { Frame, Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { enterRoom, expect } from './client.ts';

/** The answer that an applet's page gets for a message. */
export interface Ack {
  success: boolean;
  response?: { type: string; payload: Record<string, unknown> };
}

export const TITLE = 'iframe[title="Applet Frame"]';

/** The page of the running applet, as a person sees it. */
export const applet = (page: Page) => page.frameLocator(TITLE);

/** The frame of the running applet, in which a test can run scripts. */
export async function frameOf(page: Page) {
  const frame = await (await page.waitForSelector(TITLE, { state: 'attached' })).contentFrame();
  if (!frame) throw new Error('the applet has no frame');
  return frame;
}

/** Sends a message from the test applet's page, as its buttons do. */
export const ask = (frame: Frame, type: string, payload?: unknown) =>
  frame.evaluate(
    ([name, data]) => (globalThis as unknown as { ask: (...message: unknown[]) => Promise<Ack> }).ask(name, data),
    [type, payload] as const,
  );

export async function openApplet(page: Page, box: Box, name = 'test-applet') {
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  await page.getByRole('button', { name: 'Applets' }).click();
  await page.getByRole('button', { name: `Applet ${name}` }).click();
}

export async function openTestApplet(page: Page, box: Box) {
  await openApplet(page, box);
  await expect(applet(page).getByText('ready-response')).toBeVisible();
  return frameOf(page);
}
