/** While new boxes are simulated, replaces the programs of all systems that have to do with the computer's Wi-Fi. */
import { createInterface } from 'node:readline';
import { forget, join, listen } from '../../scripted/air.mjs';

const [, , program, ...args] = process.argv;
const after = (word) => args[args.indexOf(word) + 1];

const list = async () => console.log((await listen()).networks.join('\n'));
const tellCurrent = async () => console.log(`    SSID : ${(await listen()).current}`);

/** Reads the password from a line of input, because other programs could read it among the arguments. */
async function connect(network) {
  const lines = createInterface(process.stdin);
  const [password] = await new Promise((resolve) => lines.once('line', (...line) => resolve(line)));
  lines.close();
  if (!(await join(network, password))) throw new Error(`${network} could not be joined`);
}

const ORDERS = {
  explorer: { 'ms-availablenetworks:': () => {} },
  ipconfig: { getsummary: tellCurrent },
  netsh: { show: tellCurrent, delete: () => forget(args.at(-1).replace('name=', '')) },
  networksetup: { '-setairportpower': () => {}, '-removepreferredwirelessnetwork': () => forget(args.at(-1)) },
  nmcli: { list, connect: () => connect(after('connect')), delete: () => forget(args.at(-1)) },
  wifi: {
    scan: list,
    connect: () => connect(after('connect')),
    disconnect: async () => forget((await listen()).current),
  },
};

const order = args.find((word) => Object.hasOwn(ORDERS[program], word));
try {
  await ORDERS[program][order]();
  process.exit(0);
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
