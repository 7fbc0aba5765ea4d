/** Lets the system open links that begin with `duru:` in this application, for the current user. */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { OWN_START } from './login.ts';
import { runProgram } from './programs.ts';
import { info, system } from './system.ts';

const SCHEME = 'duru';
const ICON = fileURLToPath(new URL('icons/default.png', import.meta.url));

const KEY = String.raw`HKCU\Software\Classes` + `\\${SCHEME}`;

async function registerOnWindows() {
  const line = [...OWN_START, '%1'].map((part) => `"${part}"`).join(' ');
  const command = String.raw`${KEY}\shell\open\command`;
  if ((await runProgram('reg', ['QUERY', command, '/ve']))?.includes(line)) return;
  const values: [key: string, ...value: string[]][] = [
    [KEY, '/ve', '/d', 'URL:Duru'],
    [KEY, '/v', 'URL Protocol', '/d', ''],
    [String.raw`${KEY}\DefaultIcon`, '/ve', '/d', process.execPath],
    [command, '/ve', '/d', line],
  ];
  for (const value of values) await runProgram('reg', ['ADD', ...value, '/f']);
}

/**
 * Quotes an argument for a `.desktop` file, in which blanks, quotes, backticks, `$`, `\` and `%` have a special
 * meaning.
 */
const quote = (part: string) => `"${part.replace(/["`$\\]/g, String.raw`\\$&`).replaceAll('%', '%%')}"`;

async function registerOnLinux() {
  const name = `${SCHEME}.desktop`;
  const file = join(process.env.XDG_DATA_HOME ?? join(homedir(), '.local', 'share'), 'applications', name);
  const type = `x-scheme-handler/${SCHEME}`;
  const entry = `[Desktop Entry]
Type=Application
Name=Duru
Exec=${OWN_START.map(quote).join(' ')} %u
Path=${process.cwd()}
Icon=${ICON}
Terminal=false
Categories=Education;
MimeType=${type};
`;
  if ((await readFile(file, 'utf8').catch(() => null)) === entry) return;
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, entry);
  await runProgram('xdg-mime', ['default', name, type]);
}

/** On macOS, only installed applications can open links with a scheme of their own, so nothing is registered there. */
const REGISTER = { linux: registerOnLinux, mac: async () => {}, windows: registerOnWindows };

export async function registerScheme() {
  if (!info.portable) await REGISTER[system]();
}
