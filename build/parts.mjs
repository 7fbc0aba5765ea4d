import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { normalizePath } from 'vite';

const COMPONENTS = normalizePath(join(import.meta.dirname, '../app/components/'));

/** Lets each component import the styles that lie beside it, so that they are loaded with it. */
export const componentStyles = {
  name: 'component-styles',
  enforce: 'pre',
  transform(code, id) {
    const folder = dirname(id);
    if (!id.startsWith(COMPONENTS) || !id.endsWith('/index.gts') || !existsSync(join(folder, 'styles.module.css')))
      return;
    const lines = [
      "import styleMapOfFolder from './styles.module.css';",
      "import { addStyleMap } from '/app/lib/bases/style-maps.ts';",
      `addStyleMap(${JSON.stringify(folder.slice(COMPONENTS.length).replace(/^[^/]+\//, ''))}, styleMapOfFolder);`,
    ];
    // The import stands at the end, because a component's styles must follow those of the components that it uses. So
    // the lines keep their numbers, too.
    return { code: `${code}\n${lines.join('\n')}\n`, map: null };
  },
};

/** Lets a build run in any folder of a server. The page's `base` element says in which. */
export const anyFolder = {
  name: 'any-folder',
  enforce: 'pre',
  apply: (_config, { command, mode }) => command === 'build' && mode === 'production',
  config: () => ({ base: './' }),
  transform: (code) =>
    code.includes('import.meta.env.BASE_URL')
      ? { code: code.replaceAll('import.meta.env.BASE_URL', "new URL('./', document.baseURI).pathname"), map: null }
      : undefined,
};

const PRELOAD = '\0vite/preload-helper.js';

/** Replaces what Vite calls for each `import()`. Browsers never repeat a failed download, but `bringPart` does. */
export const fetchParts = {
  name: 'fetch-parts',
  enforce: 'pre',
  load: (id) =>
    id === PRELOAD ? "export { bringPart as __vitePreload } from '/app/lib/util/bringPart.ts';" : undefined,
};

/** `bringPart` needs the names of all files of a part. Vite leaves the part's own file out when it is the only one. */
export const modulePreload = {
  polyfill: false,
  resolveDependencies: (file, others, { hostType }) => (hostType === 'js' ? [...new Set([file, ...others])] : others),
};

const ROOMS = normalizePath(join(import.meta.dirname, '../app/templates/home/rooms/index.gts'));

/**
 * Lets the page load the scripts of the rooms at once, before the client's own scripts ask for them. Styles are not
 * loaded early, because their order matters.
 */
export const earlyParts = {
  name: 'early-parts',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const rooms = Object.values(bundle).filter(({ facadeModuleId }) => facadeModuleId === ROOMS);
      const files = rooms.flatMap(({ fileName, imports }) => [fileName, ...imports]);
      return html.replace("'%DURU_ROOMS%'", JSON.stringify(files.filter((file) => !html.includes(file))));
    },
  },
};
