import { existsSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

const COMPONENTS = join(import.meta.dirname, '../app/components');

/** A component brings the styles that lie beside it, so that they come when it does. */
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
      `addStyleMap(${JSON.stringify(relative(COMPONENTS, folder).replace(/^[^/]+\//, ''))}, styleMapOfFolder);`,
    ];
    // At the end, so that a component's styles follow those of the components that it uses, and lines keep their numbers.
    return { code: `${code}\n${lines.join('\n')}\n`, map: null };
  },
};

/** A build runs from any folder. The page knows from which, by its `base` element. */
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

/** `bringPart` replaces what Vite calls for each `import()`: browsers never ask again for a script that failed once. */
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

const ROOMS = join(import.meta.dirname, '../app/templates/home/rooms/index.gts');

/**
 * The page asks at once for what shows the rooms, though only a script of the client knows that it needs this. Styles
 * stay with that script, since their order counts.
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
