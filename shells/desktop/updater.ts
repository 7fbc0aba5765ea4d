/** Finds the program that updates an installed application. The installation has put it beside the application. */
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import environment from '../../config/environment.mjs';

const folder = dirname(process.execPath);
const places = [folder, dirname(folder)].map((place) => join(place, 'Updater.exe'));

export const UPDATER = places.find((place) => existsSync(place)) ?? join(folder, 'Updater.exe');

const ORDERS = [
  /^\/set loglevel Error\|Debug$/,
  /^\/silent(all|critical) -justdownload -nofreqcheck -nogui -url \S+$/,
  /^\/justcheck -installready -url \S+$/,
  /^\/silentall -reducedgui -url \S+$/,
];

/**
 * Checks the arguments with which the client wants to start the updater. An address among them must belong to a known
 * backend, because the updater installs what it finds there.
 */
export function allowsUpdate(args: string[]) {
  const address = args.at(-1) ?? '';
  const isKnown = environment('production').defaultBackends.some(({ url }: { url: string }) =>
    address.startsWith(`${url}/`),
  );
  return ORDERS.some((order) => order.test(args.join(' '))) && (args[0] === '/set' || isKnown);
}
