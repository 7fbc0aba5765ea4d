/** Lets the system start the application when its user signs in to the computer. On Linux, this does nothing. */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { runProgram } from './programs.ts';
import { system } from './system.ts';

/** With this argument, the system starts the application when the user signs in to the computer. No window is shown. */
export const AT_LOGIN = '--was-opened-at-login';

/** The command that has started the application, without the arguments for the application itself. */
export const OWN_START = [process.execPath, ...process.execArgv, process.argv[1] ?? ''];
const COMMAND = [...OWN_START, AT_LOGIN];

const KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`;
const NAME = 'Duru';

/**
 * When the user signs in, Windows runs each value of the registry key `Run` as a command line. Quotes hold a path with
 * blanks together.
 */
async function setOnWindows(on: boolean) {
  const line = COMMAND.map((part) => `"${part}"`).join(' ');
  // Is null if there is no entry. If the application was moved, its entry still holds the old command line.
  const entry = await runProgram('reg', ['QUERY', KEY, '/v', NAME]);
  if (on ? entry?.includes(line) : entry === null) return;
  if (on) await runProgram('reg', ['ADD', KEY, '/v', NAME, '/t', 'REG_SZ', '/d', line, '/f']);
  else await runProgram('reg', ['DELETE', KEY, '/v', NAME, '/f']);
}

const AGENT = join(homedir(), 'Library', 'LaunchAgents', 'duru.plist');
const escapeXml = (text: string) => text.replace(/[&<>]/g, (letter) => `&#${letter.charCodeAt(0)};`);

async function setOnMac(on: boolean) {
  const parts = COMMAND.map((part) => `<string>${escapeXml(part)}</string>`).join('');
  const agent = `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>Label</key><string>duru</string>
<key>ProgramArguments</key><array>${parts}</array>
<key>RunAtLoad</key><true/>
</dict></plist>
`;
  const known = await readFile(AGENT, 'utf8').catch(() => null);
  if (!on) return rm(AGENT, { force: true });
  if (known === agent) return;
  await mkdir(dirname(AGENT), { recursive: true });
  await writeFile(AGENT, agent);
}

export async function openAtLogin(on: boolean) {
  if (system === 'windows') await setOnWindows(on);
  if (system === 'mac') await setOnMac(on);
}
