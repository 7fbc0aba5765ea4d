import type { HostInfo } from '../../../../../../shells/desktop/api.ts';
import { inTime } from '../../../../../lib/util/inTime.ts';
import { sleep } from '../../../../../lib/util/sleep.ts';
import type { Wifi } from '../../../wifi.ts';
import type { Programs } from '../../index.ts';

/** Windows looks for networks while its own list of networks is open, and needs this time for it. */
const SCAN_TIME_MS = 4000;
const MAC_ADAPTER = 'en0';
/** A command fails after this time, so that the set-up of a box doesn't wait for ever. */
const TIMEOUT_MS = 100_000;

const linesOf = (output: string) => output.split('\n').filter(Boolean);

/**
 * Runs a command and sends it the secrets as lines, because every user of the computer can see its arguments. Also
 * rejects when the command prints errors, because some commands fail without an exit code.
 */
async function runStrictly({ start }: Programs, name: string, args: string[], ...secrets: string[]) {
  const complaints: string[] = [];
  const { promise, resolve } = Promise.withResolvers<{ code: number | null; error?: string }>();
  const program = await start(name, args, { error: (line) => complaints.push(line), ended: resolve });
  for (const secret of secrets) await program.write(secret);
  const { code, error } = await promise;
  if (error || complaints.length > 0) throw new Error(error ?? complaints.join('\n'));
  if (code !== 0) throw new Error('non-zero exit code');
}

const findName = (output: string) => {
  const [, name] = /^\s*SSID\s*:\s*(.+?)\s*$/m.exec(output) ?? [];
  if (!name) throw new Error('no SSID found');
  return name;
};

/** Finds and joins networks on Windows and macOS with the program `wifi`, which comes with the application. */
const withOwnProgram = (programs: Programs) => ({
  scan: async (adapter: string | null) => linesOf(await programs.run('wifi', ['scan', ...(adapter ? [adapter] : [])])),
  connect: (network: string, password: string, adapter: string | null) =>
    runStrictly(programs, 'wifi', ['connect', network, ...(adapter ? [adapter] : [])], password),
});

function forWindows(programs: Programs, closeList: () => Promise<unknown>): Wifi {
  const own = withOwnProgram(programs);
  return {
    ...own,
    scan: async (adapter) => {
      // This opens the list of networks. The command reports a failure even when the list opens.
      void programs.run('explorer', ['ms-availablenetworks:']).catch(() => {});
      await sleep(SCAN_TIME_MS);
      // If the client can't close the list of networks, the user has to close it.
      await closeList().catch(() => {});
      return own.scan(adapter);
    },
    current: async () => findName(await programs.run('netsh', ['wlan', 'show', 'interfaces'])),
    forget: async (network, _password, adapter) => {
      await runStrictly(programs, 'wifi', ['disconnect', ...(adapter ? [adapter] : [])]);
      await runStrictly(programs, 'netsh', ['wlan', 'delete', 'profile', `name=${network}`]);
    },
  };
}

function forMac(programs: Programs): Wifi {
  const power = (on: boolean) =>
    runStrictly(programs, 'networksetup', ['-setairportpower', MAC_ADAPTER, on ? 'on' : 'off']);
  return {
    ...withOwnProgram(programs),
    current: async () => findName(await programs.run('ipconfig', ['getsummary', MAC_ADAPTER])),
    forget: async (network) => {
      await power(false);
      // The Wi-Fi is off while the Mac forgets the network. Switch it on again even if that fails, because the Mac
      // would otherwise stay without Wi-Fi.
      await runStrictly(programs, 'networksetup', ['-removepreferredwirelessnetwork', MAC_ADAPTER, network]).finally(
        () => power(true),
      );
    },
  };
}

function forLinux(programs: Programs): Wifi {
  const onAdapter = (adapter: string | null) => (adapter ? ['ifname', adapter] : []);
  return {
    scan: async (adapter) => {
      const list = ['--escape', 'no', '--get-values', 'SSID', 'device', 'wifi', 'list', '--rescan', 'yes'];
      return linesOf(await programs.run('nmcli', [...list, ...onAdapter(adapter)]));
    },
    connect: (network, password, adapter) =>
      runStrictly(programs, 'nmcli', ['--ask', 'device', 'wifi', 'connect', network, ...onAdapter(adapter)], password),
    // On Linux the network is unknown: several connections can be active, and the user can give them any name.
    current: () => Promise.reject(new Error('no SSID found')),
    forget: (network) => runStrictly(programs, 'nmcli', ['connection', 'delete', 'id', network]),
  };
}

interface Options {
  /** Closes the list of networks that Windows leaves open in front of the client. */
  closeList?: () => Promise<unknown>;
  patienceMs?: number;
}

export function createWifi(
  system: HostInfo['system'],
  programs: Programs,
  { closeList = () => Promise.resolve(), patienceMs = TIMEOUT_MS }: Options = {},
): Wifi {
  const limited =
    <Args extends unknown[], Result>(command: (...args: Args) => Promise<Result>) =>
    (...args: Args) =>
      inTime(command(...args), patienceMs);
  const wifi = { windows: forWindows, mac: forMac, linux: forLinux }[system](programs, closeList);
  return {
    scan: limited(wifi.scan),
    connect: limited(wifi.connect),
    current: limited(wifi.current),
    forget: limited(wifi.forget),
  };
}
