import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);
const TIMEOUT_MS = 120_000;

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

/** Converts slides with LibreOffice, which must be installed on this computer. */
export async function toPdf(slides: Buffer) {
  const folder = await mkdtemp(join(tmpdir(), 'duru-slides-'));
  try {
    await writeFile(join(folder, 'slides'), slides);
    // Each run needs its own profile: with a shared one, a second LibreOffice would only wake the first.
    const profile = `-env:UserInstallation=file://${join(folder, 'profile')}`;
    const order = [profile, '--headless', '--convert-to', 'pdf', '--outdir', folder, join(folder, 'slides')];
    await run('soffice', order, { timeout: TIMEOUT_MS });
    return await readFile(join(folder, 'slides.pdf'));
  } catch (error) {
    if (isMissing(error)) throw new Error('Slides need LibreOffice on the computer of this backend.', { cause: error });
    throw error;
  } finally {
    await rm(folder, { force: true, recursive: true });
  }
}
