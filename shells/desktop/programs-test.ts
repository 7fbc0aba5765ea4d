import assert from 'node:assert/strict';
import { test } from 'node:test';
import { check } from './programs.ts';

const MACHINE = String.raw`HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Cryptography`;

test('the client starts commands of the system only for what it needs, and reads no secrets by them', () => {
  const cases: [allowed: boolean, name: string, ...args: string[]][] = [
    [true, 'netsh', 'wlan', 'show', 'interfaces'],
    [true, 'netsh', 'wlan', 'delete', 'profile', 'name=New Duru Box'],
    [false, 'netsh', 'wlan', 'show', 'profile', 'name=Staff', 'key=clear'],
    [false, 'netsh', 'wlan', 'delete', 'profile', 'name=*'],
    [true, 'reg', 'QUERY', MACHINE, '/v', 'MachineGuid'],
    [false, 'reg', 'QUERY', String.raw`HKCU\Software`, '/s'],
    [true, 'nmcli', '--ask', 'device', 'wifi', 'connect', 'New Duru Box', 'ifname', 'wlan0'],
    [false, 'nmcli', '--show-secrets', 'connection', 'show', 'Staff'],
    [false, 'powershell', '-Command', 'Get-Clipboard'],
    [false, 'rm', '-r', '/'],
    [true, 'streamer'],
  ];
  for (const [allowed, name, ...args] of cases) {
    const start = () => check(name, args);
    if (allowed) assert.doesNotThrow(start);
    else assert.throws(start, /started with these|no program/, `${name} ${args.join(' ')}`);
  }
  const options: unknown = { length: 1, 0: '-productVersion', shell: '/bin/sh' };
  assert.throws(() => check('sw_vers', options as string[]), /started with these/);
});
