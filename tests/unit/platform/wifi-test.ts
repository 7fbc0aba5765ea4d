import { module, test } from 'qunit';
import type { ProgramHandlers } from 'duru/services/platform/host/index';
import { createWifi } from 'duru/services/platform/host/shells/desktop/wifi';

const NAME = 'a"; echo x && "';

/** Simulates programs. They record how they were called, and write what `outputs` holds. */
function fakePrograms(outputs: Record<string, string> = {}, complaints: Record<string, string> = {}) {
  const calls: string[][] = [];
  const start = (name: string, args: string[], { error, ended }: ProgramHandlers) => {
    const call = [name, ...args];
    calls.push(call);
    const complaint = complaints[args[0] ?? ''];
    if (complaint) error?.(complaint);
    const write = (line: string) => Promise.resolve(void call.push(`< ${line}`));
    setTimeout(() => ended?.({ code: 0, signal: null }));
    return Promise.resolve({ write, stop: () => Promise.resolve() });
  };
  const run = (name: string, args: string[]) => {
    calls.push([name, ...args]);
    return Promise.resolve(outputs[name] ?? '');
  };
  return { calls, programs: { run, start } };
}

module('Wi-Fi of the desktop application', function () {
  test('a network’s name is one argument, and its password none', async function (assert) {
    for (const [system, expected] of [
      [
        'linux',
        [
          ['nmcli', '--ask', 'device', 'wifi', 'connect', NAME, 'ifname', 'wlan1', '< secret'],
          ['nmcli', 'connection', 'delete', 'id', NAME],
        ],
      ],
      [
        'windows',
        [
          ['wifi', 'connect', NAME, 'wlan1', '< secret'],
          ['wifi', 'disconnect', 'wlan1'],
          ['netsh', 'wlan', 'delete', 'profile', `name=${NAME}`],
        ],
      ],
      [
        'mac',
        [
          ['wifi', 'connect', NAME, 'wlan1', '< secret'],
          ['networksetup', '-setairportpower', 'en0', 'off'],
          ['networksetup', '-removepreferredwirelessnetwork', 'en0', NAME],
          ['networksetup', '-setairportpower', 'en0', 'on'],
        ],
      ],
    ] as const) {
      const { calls, programs } = fakePrograms();
      const wifi = createWifi(system, programs);
      await wifi.connect(NAME, 'secret', 'wlan1');
      await wifi.forget(NAME, 'secret', 'wlan1');
      assert.deepEqual(calls, expected as unknown as string[][], system);
    }
  });

  test('a failed removal leaves a Mac with its network on', async function (assert) {
    const { calls, programs } = fakePrograms({}, { '-removepreferredwirelessnetwork': 'no such network' });
    await assert.rejects(createWifi('mac', programs).forget('box', '', null), /no such network/);
    assert.deepEqual(calls.at(-1), ['networksetup', '-setairportpower', 'en0', 'on']);
  });

  test('a command that hangs fails', async function (assert) {
    const { programs } = fakePrograms();
    const hanging = { ...programs, run: () => new Promise<never>(() => {}) };
    await assert.rejects(createWifi('mac', hanging, { patienceMs: 10 }).scan(null), /no answer/);
  });

  test('the current network is read from what the system prints', async function (assert) {
    const netsh = '    Name   : WLAN\n    SSID                   : School: north \n    BSSID : 1c:2d\n';
    const current = (system: 'windows' | 'mac' | 'linux', outputs = {}) =>
      createWifi(system, fakePrograms(outputs).programs).current();
    assert.strictEqual(await current('windows', { netsh }), 'School: north');
    assert.strictEqual(await current('mac', { ipconfig: '  BSSID : 1c\n  SSID : School\n' }), 'School');
    await assert.rejects(current('windows'), /no SSID found/);
    await assert.rejects(current('linux'), /no SSID found/);
  });
});
