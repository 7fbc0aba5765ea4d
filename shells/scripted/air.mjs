/**
 * Simulates the Wi-Fi of a device: which networks are in range, and which one it has joined. `$DURU_NEW_BOXES` is the
 * address of the simulated boxes of `peers/new-boxes`. Without it, the device stays in the school's network.
 */
const boxes = process.env.DURU_NEW_BOXES;

/** @param {{ network: string, password?: string }} [wish] the network to join or to forget */
async function ask(method, path, wish) {
  const response = await globalThis.fetch(`${boxes}/air/${path}`, { method, body: wish && JSON.stringify(wish) });
  return { isDone: response.ok, answer: await response.json() };
}

/**
 * @returns {Promise<{ current: string, networks: string[] }>} the device's current network, and all networks in range
 */
export async function listen() {
  return boxes ? (await ask('GET', 'networks')).answer : { current: 'School', networks: [] };
}

/** Joins a network. Resolves with false if the password is wrong, or if the network is gone. */
export async function join(network, password) {
  return boxes ? (await ask('POST', 'join', { network, password })).isDone : true;
}

/** Forgets a network. If the device is in this network, it returns to the school's network. */
export async function forget(network) {
  if (boxes) await ask('POST', 'forget', { network });
}
