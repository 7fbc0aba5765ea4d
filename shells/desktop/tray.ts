/** The tray icon on Linux: the panel reads both the icon and its menu over D-Bus, so no native code is needed. */
import { fileURLToPath } from 'node:url';
import dbus from 'dbus-next';
import type { HostFace, Tray } from './face.ts';

const { Variant } = dbus;
const { Interface } = dbus.interface;

interface TrayModel {
  title: string;
  /** The absolute path of a picture. */
  icon: string;
  items: { label: string; run: () => void }[];
  open: () => void;
}

const read = (signature: string) => ({ signature, access: 'read' as const });

class Icon extends Interface {
  Category = 'ApplicationStatus';
  Id = 'duru';
  Status = 'Active';
  Menu = '/Menu';
  ItemIsMenu = false;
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
    return this.model.items.map(({ label }, index) => [index + 1, { label: new Variant('s', label) }]);
  }
  GetLayout() {
    const children = this.entries.map((entry) => new Variant('(ia{sv}av)', [...entry, []]));
    return [this.revision, [0, { 'children-display': new Variant('s', 'submenu') }, children]];
  }
  GetGroupProperties(ids: number[]) {
    return this.entries.filter(([id]) => ids.length === 0 || ids.includes(id));
  }
  Event(id: number, type: string) {
    if (type === 'clicked') this.model.items[id - 1]?.run();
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

/** Fails where the panel shows no tray icons. */
async function showTray(model: TrayModel) {
  const bus = dbus.sessionBus();
  bus.on('error', () => {}); // the session ends, and this program with it
  const icon = new Icon(model);
  const menu = new Menu(model);
  const name = `org.kde.StatusNotifierItem-${process.pid}-1`;
  bus.export('/StatusNotifierItem', icon);
  bus.export('/Menu', menu);
  try {
    await bus.requestName(name, 0);
    const panel = await bus.getProxyObject('org.kde.StatusNotifierWatcher', '/StatusNotifierWatcher');
    await panel.getInterface('org.kde.StatusNotifierWatcher').RegisterStatusNotifierItem?.(name);
  } catch (error) {
    bus.disconnect();
    throw error;
  }
  return {
    update(changes: Partial<TrayModel>) {
      Object.assign(model, changes);
      icon.NewIcon();
      menu.LayoutUpdated();
    },
    remove: () => bus.disconnect(),
  };
}

interface Actions {
  open: () => void;
  quit: () => void;
  /** The item that the client has put above all others. */
  choose: () => void;
}

export function createTray({ open, quit, choose }: Actions): HostFace['tray'] {
  const modelOf = ({ state, show, leading }: Tray): TrayModel => ({
    title: 'Duru',
    icon: fileURLToPath(new URL(`icons/${state}.png`, import.meta.url)),
    items: [
      ...(leading ? [{ label: leading, run: choose }] : []),
      { label: show, run: open },
      { label: 'Quit', run: quit },
    ],
    open,
  });
  let shown: ReturnType<typeof showTray> | undefined;

  return {
    async set(tray) {
      if (!process.env.DBUS_SESSION_BUS_ADDRESS) return;
      const model = modelOf(tray);
      if (shown) (await shown)?.update(model);
      else {
        shown = showTray(model);
        shown.catch(() => {}); // without an icon, the client lives by its window alone
        await shown;
      }
    },
  };
}
