import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { address, claim } from './single.ts';

test('the first start hears of all later ones, and of nothing else that reaches it', async () => {
  const home = await mkdtemp(join(tmpdir(), 'duru-starts-'));
  const heard: string[][] = [];
  // This stands for what a killed host, or anybody else, has left behind.
  await mkdir(join(home, 'starts'));
  await writeFile(join(home, 'starts', 'rubbish'), '');
  assert.equal(await claim(home, [], (args) => heard.push(args)), true);

  for (const odd of ['', '["duru:/', '{"length":1}', '[1]']) {
    const path = await address(home);
    await new Promise((resolve) => connect(path).on('close', resolve).resume().end(odd));
  }
  const others = await Promise.all([1, 2, 3].map((number) => claim(home, [`duru:/${number}`], () => assert.fail())));
  assert.deepEqual(others, [false, false, false]);
  while (heard.length < 3) await new Promise((resolve) => setTimeout(resolve, 10));
  assert.deepEqual(heard.sort(), [['duru:/1'], ['duru:/2'], ['duru:/3']]);
  await rm(home, { recursive: true });
});
