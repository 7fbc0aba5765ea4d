/**
 * The Wi-Fi of a device that a host plays: what is in range, and which network it has joined. `$DURU_NEW_BOXES` is the
 * address of the boxes of `peers/new-boxes`; without it there is only the school's network.
 */
const boxes = process.env.DURU_NEW_BOXES;

/** @param {{ network: string, password?: string }} [wish] */
async function ask(method, path, wish) {
  const response = await globalThis.fetch(`${boxes}/air/${path}`, { method, body: wish && JSON.stringify(wish) });
  return { isDone: response.ok, answer: await response.json() };
}

/** @returns {Promise<{ current: string, networks: string[] }>} */
export async function listen() {
  return boxes ? (await ask('GET', 'networks')).answer : { current: 'School', networks: [] };
}

/** False for a wrong password, and for a network that is gone. */
export async function join(network, password) {
  return boxes ? (await ask('POST', 'join', { network, password })).isDone : true;
}

/** A device without this network goes back to the one that it had before. */
export async function forget(network) {
  if (boxes) await ask('POST', 'forget', { network });
}
