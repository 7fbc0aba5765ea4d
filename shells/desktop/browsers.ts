/** Finds the browsers that could show the client. */
import { accessSync, constants, realpathSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const { env, platform } = process;

/** The names that browsers have on the PATH. */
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
const PROGRAMS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'Chromium.app/Contents/MacOS/Chromium',
  win32: 'chrome.exe',
};
const OWN = join(BESIDE_APPLICATION, PROGRAMS[platform] ?? 'chrome');

function runs(file: string) {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile(); // folders count as executable, too
  } catch {
    return false;
  }
}

/**
 * Returns the browsers of this computer, the best one first. A Chromium beside the application comes before Chrome and
 * Edge, because the policies with which schools manage those two don't reach it. Throws if there is no browser.
 */
export function findBrowsers(): string[] {
  const onPath = (env.PATH ?? '').split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name)));
  const found = [env.DURU_BROWSER, OWN, ...(PLACES[platform] ?? onPath)].filter(
    (file) => file && runs(file),
  ) as string[];
  if (found.length === 0)
    throw new Error('Duru needs Chrome, Edge or Chromium. Install one, or name it in DURU_BROWSER.');
  // Several names can lead to the same browser. Keep each browser only once.
  return [...new Map(found.reverse().map((file) => [realpathSync(file), file])).values()].reverse();
}
