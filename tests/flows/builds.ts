import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import type { Page } from '@playwright/test';

const DIST = process.env.DURU_DIST ?? 'dist';
const TEXTS = new Set(['.css', '.html', '.js']);

/** Makes another build of the same client: its files have other names, as after any change of the code. */
async function makeBuild(name: string, folder: string) {
  await cp(DIST, folder, { recursive: true });
  const assets = join(folder, 'assets');
  const files = await readdir(assets);
  const renamed = new Map(files.map((file) => [file, `${basename(file, extname(file))}.${name}${extname(file)}`]));
  const texts = [join(folder, 'index.html'), ...files.map((file) => join(assets, file))];
  for (const path of texts.filter((file) => TEXTS.has(extname(file)))) {
    const text = await readFile(path, 'utf8');
    await writeFile(
      path,
      text.replace(/[\w.-]+\.\w+/g, (word) => renamed.get(word) ?? word),
    );
  }
  for (const [file, other] of renamed) await rename(join(assets, file), join(assets, other));
}

/** The folder of a web server, into which the tests copy builds. */
export class Site {
  private constructor(readonly folder: string) {}

  static async create() {
    const site = new Site(await mkdtemp(join(tmpdir(), 'duru-site-')));
    await makeBuild('first', site.folder);
    return site;
  }

  /** Copies a new build over the build that is there. The old files go, as with most tools. */
  async publish(name: string) {
    const finish = await this.publishHalf(name);
    await finish();
  }

  /** Copies only the page of a new build. The result is a function that copies the files which the page names. */
  async publishHalf(name: string) {
    const coming = await mkdtemp(join(tmpdir(), 'duru-build-'));
    await makeBuild(name, coming);
    await rm(join(this.folder, 'assets'), { recursive: true });
    await cp(join(coming, 'index.html'), join(this.folder, 'index.html'));
    return async () => {
      await cp(join(coming, 'assets'), join(this.folder, 'assets'), { recursive: true });
      await rm(coming, { recursive: true });
    };
  }

  /** Adds a build in a folder of its own, beside the main build. */
  addVersion(version: string) {
    return makeBuild(version, join(this.folder, version));
  }

  remove() {
    return rm(this.folder, { force: true, recursive: true });
  }
}

/** The name of the build that a page runs. Is null while another page is taking the page's place. */
export const buildOf = (page: Page) =>
  page
    .evaluate(() => document.querySelector<HTMLScriptElement>('script[src]')?.src.split('.').at(-2))
    .catch(() => null);
