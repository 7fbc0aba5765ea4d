import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { startBox } from '../../peers/box/index.ts';
// This flow takes long. Flows with the fixtures of `client.ts` run first, so nobody waits for it at the end.
import { expect, test } from './client.ts';

/** Runs `npm start`, and resolves as soon as it has told where everything is. */
async function start() {
  const program = spawn(process.execPath, ['scripts/start.mjs'], { stdio: ['ignore', 'pipe', 'inherit'] });
  const found: Record<string, string> = {};
  for await (const line of createInterface(program.stdout)) {
    const [, name, value] = /^ {2}(\w+) +(\S+)/.exec(line) ?? [];
    if (name && value) found[name] = value;
    if (line.startsWith('Ctrl+C')) break;
  }
  return { end: () => program.kill(), found };
}

test('a newcomer gets into the room again and again, also beside another Duru', async ({ page }) => {
  // The usual address of the box is taken: by this box, or by an `npm start` that somebody has left open.
  const other = await startBox().catch(() => null);
  const { end, found } = await start();
  try {
    const errors: string[] = [];
    page.on('pageerror', ({ message }) => errors.push(message));
    await page.goto(found.Client ?? '');
    await page.getByRole('button', { name: 'Harbourview School' }).click();
    await page.getByRole('button', { name: 'Log In', exact: true }).click();
    await page.getByLabel('Email').fill(found.Teacher ?? '');
    await page.getByLabel('Password').fill(found.Password ?? '');
    await page.getByLabel('Password').press('Enter');
    for (let entry = 1; entry <= 5; entry++) {
      await page.getByLabel('Room Filter').fill('Chemistry Lab');
      await page.getByRole('button', { name: 'Chemistry Lab' }).first().dblclick();
      await expect(page.getByRole('button', { name: 'Share Screen' })).toBeVisible();
      if (entry < 5) await page.getByRole('button', { name: 'Back' }).click();
    }
    await expect(page.getByText('Do you wish to set Chemistry Lab as your default room?')).toBeVisible();
    expect(errors).toEqual([]);
  } finally {
    end();
    await other?.close();
  }
});
