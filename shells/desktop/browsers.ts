/** Finds the browsers that could show the client. */
import { accessSync, constants, realpathSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const { env, platform } = process;

/** By their names on the PATH. */
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'];
const PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
    (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
  ),
  win32: [env['ProgramFiles'], env['ProgramFiles(x86)'], env.LOCALAPPDATA].flatMap((folder) =>
    folder
      ? [
          'Google/Chrome/Application/chrome.exe',
          'Microsoft/Edge/Application/msedge.exe',
          'Chromium/Application/chrome.exe',
        ].map((file) => join(folder, file))
      : [],
  ),
};

/** A folder `chromium` beside the application's own, with an unpacked Chromium in it. */
const BESIDE_APPLICATION = fileURLToPath(new URL('../../../chromium', import.meta.url));
const OWN: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'Chromium.app/Contents/MacOS/Chromium',
  win32: 'chrome.exe',
};

function runs(file: string) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * The best one first. Schools manage browsers by policies, which are made for one brand: those for Chrome and Edge don't
 * reach a Chromium that lies beside the application. Throws where there is none at all.
 */
export function findBrowsers(): string[] {
  const onPath = (env.PATH ?? '').split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name)));
  const own = join(BESIDE_APPLICATION, OWN[platform] ?? 'chrome');
  const found = [env.DURU_BROWSER, own, ...(PLACES[platform] ?? onPath)].filter(
    (file) => file && runs(file),
  ) as string[];
  if (found.length === 0)
    throw new Error('Duru needs Chrome, Edge or Chromium. Install one, or name it in DURU_BROWSER.');
  // One browser often has several names.
  return [...new Map(found.reverse().map((file) => [realpathSync(file), file])).values()].reverse();
}
