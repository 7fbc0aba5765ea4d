import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { test } from 'node:test';

test('a part may fail after the terminal of Duru has been closed', async () => {
  const script = `
    const { outliveFailures } = await import(${JSON.stringify(new URL('outlive.ts', import.meta.url).href)});
    outliveFailures();
    process.stdin.once('data', () => {
      process.stdin.destroy();
      throw new Error('failed');
    });
    console.warn('ready');
  `;
  const args = ['--import', 'tsx', '--input-type=module', '--eval', script];
  // A program that warned about its own warnings would never end.
  const child = spawn(process.execPath, args, { killSignal: 'SIGKILL', timeout: 20_000 });
  await new Promise((resolve) => child.stderr.once('data', resolve));
  child.stderr.destroy();
  child.stdin.write('fail');
  assert.equal(await new Promise((resolve) => child.once('exit', resolve)), 0);
});
