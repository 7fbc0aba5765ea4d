import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import Logger from 'duru/lib/logger/index';
import type LogBackupService from 'duru/services/log-backup/index';
import LogRuns, { type LogFolder } from 'duru/services/log-backup/runs';

const DAY_MS = 86_400_000;

module('Logs on the disk', function (hooks) {
  setupTest(hooks);

  let files: Map<string, { text: string; size: number }>;
  let service: LogBackupService;
  let runs: LogRuns;
  /** If a test sets `pack` here, this function replaces the packing of archives. */
  let faults: Partial<LogFolder>;
  const names = () => [...files.keys()].sort();
  const archives = () => names().filter((name) => name.endsWith('.tar.gz'));
  const put = (name: string, size = 1, text = '') => files.set(name, { text, size });

  hooks.beforeEach(async function () {
    files = new Map();
    faults = {};
    // Empty the log, because other tests have logged, too.
    Object.assign(Logger, { logs: [], oldLogs: [], numLogged: 0 });
    const folder: LogFolder = {
      run: () => Promise.resolve('run'),
      list: () => Promise.resolve([...files].map(([name, { size }]) => ({ name, size }))),
      append: (name, text) => Promise.resolve(void put(name, 1, (files.get(name)?.text ?? '') + text)),
      read: (name) => Promise.resolve(new Blob([files.get(name)?.text ?? ''])),
      pack: (archive, packed) =>
        (faults.pack ?? (() => Promise.resolve(void put(archive, 1, packed.join()))))(archive, packed),
      remove: (name) => Promise.resolve(void files.delete(name)),
    };
    service = this.owner.lookup('service:log-backup') as LogBackupService;
    runs = await LogRuns.start(service, folder);
  });
  hooks.afterEach(() => {
    runs.stop();
    Logger.mostLogs = 20_000;
  });

  const signIn = (userId: string) =>
    Object.defineProperty(service.currentUser, 'userId', { configurable: true, get: () => userId });

  test('files of earlier runs wait for their owner, and go only when their archive stands', async function (assert) {
    put('old_000000.render');
    put('run.main');
    await runs.backupAndRotateLogs({ doRotate: true, first: true });
    assert.deepEqual(names(), ['old_000000.render', 'run.main'], 'nobody is signed in');

    Logger.createWithName('lesson').info('begins', { password: 'secret' });
    signIn('ab-1');
    faults.pack = () => Promise.reject(new Error('the disk is full'));
    await runs.backupAndRotateLogs({ doRotate: true });
    assert.deepEqual(names(), ['ab-1.context', 'old_000000.render', 'run.main', 'run_000000.render']);
    const text = files.get('run_000000.render')?.text ?? '';
    assert.true(text.endsWith('\n') && text.includes('[lesson] begins'));
    assert.false(text.includes('secret'));

    faults = {};
    signIn('cd-2');
    await runs.backupAndRotateLogs({ doRotate: true });
    assert.true(archives()[0]?.endsWith('_ab-1.tar.gz'), 'the files are those of the user before');
    assert.deepEqual(
      names().filter((name) => !name.endsWith('.tar.gz')),
      ['cd-2.context', 'run.main'],
    );
  });

  test('archives go by age and size', async function (assert) {
    const now = Date.now();
    const kept = `${now - 1000}_a.tar.gz`;
    put(kept, 30_000_000);
    put(`${now - 2000}_a.tar.gz`, 30_000_000);
    put(`${now - 3000}_a.tar.gz`, 1);
    put(`${now + DAY_MS}_a.tar.gz`, 1);
    put('copy.tar.gz', 1);
    await runs.backupAndRotateLogs({ doRotate: true });
    assert.deepEqual(names(), [kept]);

    files.clear();
    const old = `${now - 8 * DAY_MS}_a.tar.gz`;
    put(old);
    await runs.backupAndRotateLogs({ doRotate: true });
    assert.false(names().includes(old));
  });

  test('archives are sent when the backend wants them, and stay when one is refused', async function (assert) {
    const { cloud, platform } = service;
    const [old, recent] = [`${Date.now() - 2000}_ab-1.tar.gz`, `${Date.now() - 1000}_odd name.tar.gz`];
    put(old);
    put(recent);
    platform.host.packaged = true;
    let wantsLogs = false;
    const prefixes: string[] = [];
    cloud.doRequest = ({ data }) => {
      prefixes.push(String(data?.prefix));
      return Promise.resolve(wantsLogs ? { fields: {}, key_prefix: 'logs', url: 'https://storage.example' } : {});
    };
    cloud.uploadLogsToS3 = () =>
      prefixes.at(-1) === 'ab-1' ? Promise.reject(new Error('refused')) : Promise.resolve();

    await runs.backupAndRotateLogs({ doRotate: true });
    assert.deepEqual([names(), prefixes], [[old, recent], ['ab-1']], 'the backend wants none');
    wantsLogs = true;
    await runs.backupAndRotateLogs({ doRotate: true });
    assert.deepEqual(names(), [old]);
    assert.strictEqual(prefixes.at(-1), '00000000-0000-0000-0000-000000000000');
  });
});
