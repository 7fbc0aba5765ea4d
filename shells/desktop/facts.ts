/** Collects facts about this computer for the support, such as its processor and its memory. */
import { readFile, readdir } from 'node:fs/promises';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import type { HostInfo } from './api.ts';
import { runProgram } from './programs.ts';
import { system } from './system.ts';

type Facts = Record<string, unknown>;

/** Reads names and values from the output of a system command, or from a system file. `line` matches one line. */
function read(text: string | null, line: RegExp) {
  const found = (text ?? '').split(/\r?\n/).flatMap((one) => {
    const [, name = '', value = ''] = line.exec(one) ?? [];
    return name ? [[name.trim(), value.trim()] as const] : [];
  });
  return Object.fromEntries(found);
}

const powershell = (order: string) => runProgram('powershell', ['-NoProfile', '-Command', order]);
const properties = (kind: string, names: string) =>
  powershell(`Get-CimInstance -Class ${kind} | Select-Object -Property ${names} | Format-List`);

async function readReleases() {
  const names = (await readdir('/etc')).filter((name) => name.endsWith('release'));
  return (await Promise.all(names.map((name) => readFile(join('/etc', name), 'utf8').catch(() => '')))).join('\n');
}

const GATHER: Record<HostInfo['system'], () => Promise<Facts>> = {
  windows: async () => ({
    cpu: read(await properties('CIM_Processor', 'AddressWidth,MaxClockSpeed,Name,NumberOfCores'), /^([^:]+):([^:]+)$/),
    os: read(
      await properties('CIM_OperatingSystem', 'Caption,Organization,OSArchitecture,Version'),
      /^([^:]+):([^:]+)$/,
    ),
    memphysical: read(
      await powershell('Get-CimInstance Win32_PhysicalMemory | Measure-Object -Property capacity -Sum'),
      /^(Sum[^:]*):([^:]+)$/,
    ),
  }),
  mac: async () =>
    read(await runProgram('system_profiler', ['-detailLevel', 'mini', 'SPHardwareDataType']), /^ {6}([^:]+): +(.*)$/),
  linux: async () => ({
    uname: (await runProgram('uname', ['-a']))?.trim(),
    release: read(await readReleases(), /^([^=]+)=([^=]+)$/),
    cpu: read(await runProgram('lscpu', []), /^([^:]+): +(.*)$/),
    mem: read(await runProgram('free', ['-t']), /^([^: ]+): +(\S+)/),
  }),
};

export const gatherFacts = () => GATHER[system]();

/** The computer's IPv4 addresses in its networks. */
export const localAddresses = () =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address);
