import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { normalizePath } from 'vite';

const APP = join(import.meta.dirname, '../app');
const fileOf = (path) => normalizePath(join(APP, path));
const screensIn = (folder) =>
  readdirSync(join(APP, 'templates', folder))
    .filter((name) => name.endsWith('.gts'))
    .map((name) => fileOf(join('templates', folder, name)));

const START = fileOf('main.ts');
const ROOMS = fileOf('templates/home/rooms/index.gts');

/**
 * The screens and dialogs that are loaded late, in the order in which users come to them. For each moment, one file holds
 * what several of them need.
 */
const LATE = {
  account: screensIn('.').filter((file) => !/templates\/(application|error|index|select-org|box-setup)/.test(file)),
  room: [fileOf('templates/home/rooms/room.gts'), fileOf('components/alerts/emergency-button/popups/index.gts')],
  lesson: [...screensIn('home'), ...screensIn('home/rooms/room'), fileOf('components/accounts/guest-dialog/index.gts')],
};

const found = new Map();

/** Whether a file imports the module `id`, directly or through other modules. */
function needs(file, id, graph) {
  if (!found.has(file)) {
    const modules = new Set([file]);
    for (const module of modules)
      for (const imported of graph.getModuleInfo(module)?.importedIds ?? []) modules.add(imported);
    found.set(file, modules);
  }
  return found.get(file).has(id) && id !== START;
}

const isShared = (id, graph) =>
  Object.values(LATE)
    .flat()
    .filter((file) => needs(file, id, graph)).length > 1;

/**
 * Says which modules share a file. Browsers compile several files in parallel, and keep those that a new version doesn't
 * change. But each file is also a request, and without groups a room would begin with 26 of them.
 */
export const groups = [
  { name: 'framework', test: /node_modules\/(ember-source|@glimmer|@ember|@embroider)\//, priority: 2 },
  { name: 'records', test: /node_modules\/@warp-drive\//, priority: 2 },
  {
    name: (id, graph) => (id.includes('/node_modules/') && needs(START, id, graph) ? 'libraries' : null),
    priority: 1,
  },
  // The client's own code for the first screen gets one file, and that for the list of rooms gets another.
  { name: (id, graph) => (needs(START, id, graph) ? 'client' : null) },
  { name: (id, graph) => (needs(ROOMS, id, graph) ? 'rooms' : null) },
  ...Object.entries(LATE).map(([name, files]) => ({
    name: (id, graph) => (isShared(id, graph) && files.some((file) => needs(file, id, graph)) ? `${name}-parts` : null),
  })),
];
