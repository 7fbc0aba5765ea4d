/** The tray icon on Linux: the panel reads both the icon and its menu over D-Bus, so no native code is needed. */
import { fileURLToPath } from 'node:url';
import dbus from 'dbus-next';
import type { HostApi, Tray } from './api.ts';

const { Variant } = dbus;
const { Interface } = dbus.interface;

/** The D-Bus name of the program at which tray icons register, mostly the desktop's panel. */
const PANEL = 'org.kde.StatusNotifierWatcher';

type Item = { label: string; run: () => void } | 'separator';

interface TrayModel {
  title: string;
  /** The absolute path of a picture. */
  icon: string;
  items: Item[];
  open: () => void;
}

const read = (signature: string) => ({ signature, access: 'read' as const });

class Icon extends Interface {
  Category = 'ApplicationStatus';
  Id = 'duru';
  Status = 'Active';
  Menu = '/Menu';
  ItemIsMenu = true; // makes the desktop's panel open the icon's menu on a left click, too
  model: TrayModel;
  constructor(model: TrayModel) {
    super('org.kde.StatusNotifierItem');
    this.model = model;
  }
  get Title() {
    return this.model.title;
  }
  get IconName() {
    return this.model.icon;
  }
  Activate() {
    this.model.open();
  }
  NewIcon() {}
}
Icon.configureMembers({
  properties: {
    Category: read('s'),
    Id: read('s'),
    Title: read('s'),
    Status: read('s'),
    IconName: read('s'),
    Menu: read('o'),
    ItemIsMenu: read('b'),
  },
  methods: { Activate: { inSignature: 'ii' } },
  signals: { NewIcon: { signature: '' } },
});

class Menu extends Interface {
  Version = 3;
  Status = 'normal';
  revision = 1;
  model: TrayModel;
  constructor(model: TrayModel) {
    super('com.canonical.dbusmenu');
    this.model = model;
  }
  get entries(): [number, object][] {
    return this.model.items.map((item, index) => {
      const type = new Variant('s', 'separator');
      return [index + 1, item === 'separator' ? { type } : { label: new Variant('s', item.label) }];
    });
  }
  GetLayout() {
    const children = this.entries.map((entry) => new Variant('(ia{sv}av)', [...entry, []]));
    return [this.revision, [0, { 'children-display': new Variant('s', 'submenu') }, children]];
  }
  GetGroupProperties(ids: number[]) {
    return this.entries.filter(([id]) => ids.length === 0 || ids.includes(id));
  }
  Event(id: number, type: string) {
    const item = this.model.items[id - 1];
    if (type === 'clicked' && item && item !== 'separator') item.run();
  }
  AboutToShow() {
    return false;
  }
  LayoutUpdated() {
    return [++this.revision, 0];
  }
}
Menu.configureMembers({
  properties: { Version: read('u'), Status: read('s') },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    Event: { inSignature: 'isvu' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
});

/** Shows the tray icon as soon as a panel shows such icons. */
async function showTray(model: TrayModel) {
  const bus = dbus.sessionBus();
  bus.on('error', () => {}); // if the connection to D-Bus is lost, only the tray icon is missing
  const icon = new Icon(model);
  const menu = new Menu(model);
  const name = `org.kde.StatusNotifierItem-${process.pid}-1`;
  bus.export('/StatusNotifierItem', icon);
  bus.export('/Menu', menu);
  let isShown = false;
  const register = async () => {
    const panel = await bus.getProxyObject(PANEL, '/StatusNotifierWatcher');
    await panel.getInterface(PANEL).RegisterStatusNotifierItem?.(name);
    isShown = true;
  };
  try {
    await bus.requestName(name, 0);
    const daemon = await bus.getProxyObject('org.freedesktop.DBus', '/org/freedesktop/DBus');
    // The panel may start later than the application, and may restart. Each time, it must hear of the icon again.
    daemon.getInterface('org.freedesktop.DBus').on('NameOwnerChanged', (changed, _before, owner) => {
      if (changed !== PANEL) return;
      isShown = false;
      if (owner) register().catch(() => {}); // registering fails if the panel has already ended
    });
  } catch (error) {
    bus.disconnect();
    throw error;
  }
  await register().catch(() => {}); // there is no panel yet
  return {
    update(changes: Partial<TrayModel>) {
      Object.assign(model, changes);
      icon.NewIcon();
      menu.LayoutUpdated();
    },
    isShown: () => isShown,
    remove: () => bus.disconnect(),
  };
}

interface Actions {
  open: () => void;
  quit: () => void;
  /** Is called when the user chooses the additional item at the top of the tray icon's menu (`leading`). */
  choose: () => void;
}

export function createTray({ open, quit, choose }: Actions) {
  const modelOf = ({ state, show, leading }: Tray): TrayModel => ({
    title: 'Duru',
    icon: fileURLToPath(new URL(`icons/${state}.png`, import.meta.url)),
    items: [
      ...(leading ? [{ label: leading, run: choose }, 'separator' as const] : []),
      { label: show, run: open },
      'separator',
      { label: 'Quit', run: quit },
    ],
    open,
  });
  let shown: ReturnType<typeof showTray> | undefined;

  const tray: HostApi['tray'] = {
    isShown: async () => (await shown?.catch(() => null))?.isShown() ?? false,
    async set(tray) {
      if (!process.env.DBUS_SESSION_BUS_ADDRESS) return;
      const model = modelOf(tray);
      if (shown) (await shown)?.update(model);
      else {
        shown = showTray(model);
        shown.catch(() => {}); // `await shown` below tells the page that the tray icon has failed
        await shown;
      }
    },
  };
  return {
    tray,
    /** Removes the icon. The application can go on with another browser and another icon. */
    removeTray: async () => (await shown?.catch(() => null))?.remove(),
  };
}
