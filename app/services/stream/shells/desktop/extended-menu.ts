import { StreamTypes } from '../../../../lib/enums/index.ts';
import type { Module } from '../../../platform/modules.ts';
import type Desktop from './desktop.ts';

const MENU_BAR_ICON = 'images/templates/macExtendedDisplayTemplate.png';
const ROOM_ICON = 'images/duru_icon_mac_extended_display.png';
/** The picture is paused only after this delay, because the menu must have disappeared from it. */
const FREEZE_DELAY_MS = 500;

interface Item {
  type?: 'radio' | 'separator';
  label?: string;
  icon?: string;
  enabled?: boolean;
  checked?: boolean;
  click?: () => unknown;
}

/** A menu on the Mac, where the user chooses what the room sees: the second display, or the user's own. */
export default class ExtendedMenu {
  #items: Item[] = [];
  #isOver = false;
  #stopListening?: () => void;

  constructor(
    private desktop: Desktop,
    private module: Module<'extend'>,
    private showDisplay: (displayId: number) => void,
  ) {}

  async show() {
    if (this.#isOver) return;
    const { modules, stream } = this.desktop;
    stream.socket.on('display_list', this.refresh);
    this.#stopListening = modules.listen('menu', (event, index) => {
      if (event === 'chosen') void this.#items[Number(index)]?.click?.();
    });
    await this.draw();
  }

  hide = () => {
    const { modules, stream, wish } = this.desktop;
    this.#isOver = true;
    stream.socket.off('display_list', this.refresh);
    this.#stopListening?.();
    wish(modules.use('menu').then((menu) => menu.hide()));
  };

  private refresh = () => this.desktop.wish(this.draw());

  private async draw() {
    const { modules } = this.desktop;
    this.#items = await this.listItems();
    const menu = await modules.use('menu');
    // Don't show the menu for choosing the shared display if the share has ended while the menu was being prepared.
    if (this.#isOver) return;
    const items = this.#items.map(({ click: _click, ...item }) => item);
    await menu.show(MENU_BAR_ICON, items);
  }

  private async listItems(): Promise<Item[]> {
    const { modules, stream } = this.desktop;
    const { currentUser, platform, socket, streamRoomName } = stream;
    const { intl } = platform;
    const isExtended = await this.module.getExtend();
    const util = await modules.use('util').catch(() => null);
    const name = (await util?.getPrimaryMonitorName(this.desktop.extended.captured).catch(() => '')) || false;
    const { frozen } = socket;
    const items: Item[] = [
      { label: streamRoomName, icon: ROOM_ICON, enabled: false },
      { type: 'separator' },
      {
        type: 'radio',
        label: intl.t('services_extended.mirror_display_label_icu', { name }).trim(),
        checked: !isExtended,
        click: () => this.choose(false),
      },
      {
        type: 'radio',
        label: intl.t('services_extended.use_extended_label'),
        checked: isExtended,
        enabled: stream.toggle('mac_extended_desktop'),
        click: () => this.choose(true),
      },
    ];
    if (!currentUser.enableStreamFreeze) return items;
    const label = intl.t('services_extended.pause_unpause_label_icu', { frozen }).trim();
    return [...items, { type: 'separator' }, { label, click: this.pause }];
  }

  private async choose(extended: boolean) {
    const { desktop, module } = this;
    const { stream } = desktop;
    try {
      if ((await module.getExtend()) === extended) return;
      if (extended) {
        await module.setExtend(true);
        desktop.extended.captured = await module.getVirtualDisplayId();
        this.showDisplay(desktop.extended.captured);
        return;
      }
      desktop.extended.captured = -1;
      // The share still captures the second display, which is about to be switched off. Capture the user's own display
      // instead.
      if (stream.streamer?.streamType === StreamTypes.WEBRTC) await stream.followScreen();
      else this.showDisplay(-1);
      await module.setExtend(false);
    } catch (error) {
      stream.logger.error(`error while setting extend to ${extended}`, { error });
    }
  }

  private pause = () => {
    const { socket } = this.desktop.stream;
    const { frozen, myDisplay } = socket;
    if (myDisplay) this.desktop.wish(socket.freezeStream(!frozen, frozen ? 0 : FREEZE_DELAY_MS, myDisplay.id));
  };
}
