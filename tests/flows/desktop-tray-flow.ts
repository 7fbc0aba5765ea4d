/*
 * Gives the application a session bus of its own and plays the panel on it, so that the test can
 * read the icon and choose menu entries. The `bus` fixture passes its address to the application
 * through the environment and to the test's own connection. `Panel` collects the names that
 * register, and the first of them leads to the icon's properties and menu.
 */
import { spawn } from 'node:child_process';
import dbus from 'dbus-next';
import { raiseEmergency } from './emergencies.ts';
import { endBrowser, enterRoom, expect, shareButton, test as base } from './desktop.ts';

const PANEL = 'org.kde.StatusNotifierWatcher';
const { Interface } = dbus.interface;

/** Stands in for the desktop's panel, to which programs bring their icons. */
class Panel extends Interface {
  icons: string[] = [];
  RegisterStatusNotifierItem(name: string) {
    this.icons.push(name);
  }
}
// The library offers only declared methods on the bus. Without this line, no icon could register.
Panel.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } });

/**
 * Properties arrive as variants, too, hence the inner `value`.
 */
type Entry = { value: [id: number, properties: Record<string, { value: string }>] };

const test = base.extend<{ bus: string }>({
  /** The address of the bus on which the programs of a desktop meet. */
  bus: async ({}, use) => {
    // With `--nofork` the daemon stays this very child, so the `kill` below ends it.
    const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    const address = await new Promise((resolve) => daemon.stdout.once('data', resolve));
    await use(String(address).trim());
    daemon.kill();
  },
});

test('the icon in the panel tells of an emergency, and its menu pauses the display and opens the window', async ({
  backend,
  box,
  bus,
  desktop,
}) => {
  const env = { DBUS_SESSION_BUS_ADDRESS: bus, DURU_BROWSER_FLAGS: '--remote-debugging-port=0' };
  const { exited } = desktop.launch({ system: 'windows', env });
  const page = await desktop.connect();
  await enterRoom(page);

  // The panel starts later than the application.
  const session = dbus.sessionBus({ busAddress: bus });
  const panel = new Panel(PANEL);
  session.export('/StatusNotifierWatcher', panel);
  // The object is exported before the name is taken, so a program that reacts to the name already
  // finds the panel.
  await session.requestName(PANEL, 0);
  await expect.poll(() => panel.icons).toHaveLength(1);
  const [name = ''] = panel.icons;
  const icon = (await session.getProxyObject(name, '/StatusNotifierItem')).getInterface(
    'org.freedesktop.DBus.Properties',
  );
  const picture = async () => (await icon.Get?.('org.kde.StatusNotifierItem', 'IconName'))?.value;
  const menu = (await session.getProxyObject(name, '/Menu')).getInterface('com.canonical.dbusmenu');
  const entries = async () => {
    // Asks for the root entry 0 at every depth (-1) with all properties (an empty list).
    const [, [, , children]] = (await menu.GetLayout?.(0, -1, [])) as [number, [number, object, Entry[]]];
    // A separator has no label and shows up as `undefined`.
    return children.map(({ value: [id, { label }] }) => ({ id, label: label?.value }));
  };
  const labels = async () => (await entries()).map(({ label }) => label);
  const choose = async (wanted: string) => {
    // The entry is looked up anew for each choice, because the menu changes during the test.
    const entry = (await entries()).find(({ label }) => label === wanted);
    await menu.Event?.(entry?.id, 'clicked', new dbus.Variant('s', ''), 0);
  };

  expect(await labels()).toEqual(['Show', undefined, 'Quit']);
  await shareButton(page).click();
  await expect.poll(labels).toEqual(['Pause Display', undefined, 'Show', undefined, 'Quit']);
  await choose('Pause Display');
  await expect.poll(() => box.room.displays[0]?.data.frozen).toBe(true);
  await expect.poll(labels).toContain('Unpause Display');

  await desktop.command('wmctrl', '-c', 'Duru');
  const titles = () => desktop.command('wmctrl', '-l');
  await expect.poll(titles).not.toContain('Duru');
  await choose('Show');
  await expect.poll(titles).toContain('Duru');

  expect(await picture()).toMatch(/default\.png$/);
  await raiseEmergency(backend);
  await expect.poll(picture).toMatch(/emergency\.png$/);
  // After a crash, the new icon takes the place of the old one.
  await endBrowser(desktop, 'SIGKILL');
  await expect.poll(() => panel.icons).toHaveLength(2);
  // `menu` still addresses the name registered before the crash, so the application must go on
  // answering there.
  await choose('Quit');
  expect(await exited).toBe(0);
  session.disconnect();
});
