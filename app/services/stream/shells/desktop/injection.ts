import { StreamTypes } from '../../../../lib/enums/index.ts';
import {
  booleanP,
  numberP,
  objectP,
  optionalP,
  stringP,
  unknownP,
  type Validated,
} from '../../../../lib/validation/index.ts';
import type { Geometry, Module } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import type Desktop from './desktop.ts';

/** A pen or finger that stays on the display is reported this often. Otherwise the system thinks that it was lifted. */
const REPEAT_MS = 1000 / 30;
/** On Windows, the mouse's position is a part of the whole screen: it goes from 0 to this number. */
const WHOLE = 65_535;

/** Is used instead of the screen's size while that isn't known. Positions that are multiplied by it stay the same. */
const UNKNOWN: Geometry = { height: 1, scale: 1, width: 1, x: 0, y: 0 };

const ROOM = 'home.rooms.room';

/** The modules that inject input, the best first, and the kinds of input that each module knows. */
const INJECTORS = [
  { name: 'robot_pen', kinds: ['mouse', 'touch', 'pen'] },
  { name: 'robot_touch', kinds: ['mouse', 'touch'] },
  { name: 'robot', kinds: ['mouse'] },
] as const;

const contactP = objectP({
  name: stringP,
  type: optionalP(stringP),
  x: numberP,
  y: numberP,
  slot: numberP,
  down: optionalP(booleanP),
  button: unknownP,
  eraser: unknownP,
  pressure: unknownP,
  rotation: unknownP,
  tilt_x: unknownP,
  tilt_y: unknownP,
});
type Contact = Validated<typeof contactP>;

type Held = { slot: number; x: number; y: number; tap: boolean; down: boolean } & Partial<Contact>;

const clamp = (value: number) => Math.min(1, Math.max(0, value));

/**
 * Turns a position on the room's display into a position on the computer's screen. The display shows bars where the two
 * aspect ratios differ. Positions go from 0 to 1.
 */
function withoutBars(x: number, y: number, screen: number, display: number) {
  const stretch = (place: number, by: number) => clamp(place * by - (by - 1) / 2);
  if (screen > display) return { x, y: stretch(y, screen / display) };
  return { x: stretch(x, display / screen), y };
}

/** Injects the pens, or the fingers, that touch the room's display, and repeats this until they are lifted. */
class HeldContacts {
  #held = new Map<number, Held>();
  #timer?: number;

  constructor(private inject: (contacts: Held[]) => void) {}

  update(contact: Held) {
    this.forgetTaps();
    this.#held.set(contact.slot, contact);
    this.tell();
    if (contact.tap && !contact.down) this.#held.delete(contact.slot);
    if (this.#held.size > 0) this.repeat();
    else this.clear();
  }

  clear() {
    this.#held.clear();
    clearTimeout(this.#timer);
  }

  private repeat = () => {
    clearTimeout(this.#timer);
    this.#timer = window.setTimeout(() => {
      this.forgetTaps();
      this.tell();
      this.repeat();
    }, REPEAT_MS);
  };

  private forgetTaps() {
    for (const contact of this.#held.values()) contact.tap = false;
  }

  private tell() {
    this.inject([...this.#held.values()].sort((one, other) => one.slot - other.slot));
  }
}

/** Repeats on this computer what people do with a pen, a finger or a mouse on the room's display. */
export default class Injection {
  screenSize: Geometry | null = null;
  #robot: Module<'robot'> | null = null;
  #kinds: readonly string[] = [];
  #pens = new HeldContacts((pens) => this.desktop.wish(this.robot.pen(pens)));
  #touches = new HeldContacts((touches) => this.desktop.wish(this.robot.touch(touches)));

  constructor(private desktop: Desktop) {}

  /** Injects the input from the room's display until the share ends. */
  async follow(share: Share) {
    const { displays, stream, wish } = this.desktop;
    await this.load();
    if (!this.#robot) return stream.logger.warn('could not access robot');
    const { socket } = stream;
    socket.on('input', this.handle);
    share.onStop(() => {
      socket.off('input', this.handle);
      this.#pens.clear();
      this.#touches.clear();
    });
    const measure = () => wish(this.measure(share));
    measure();
    if (stream.platform.platform === 'mac') share.onStop(displays.follow(measure));
  }

  setScreenSize = (size: Geometry) => {
    const { height, width, x, y } = size;
    this.desktop.stream.logger.info(`treating screen as ${width}x${height} + ${x}x${y} for input`, size);
    this.screenSize = size;
  };

  private get robot() {
    if (!this.#robot) throw new Error('no input without its module');
    return this.#robot;
  }

  private async load() {
    for (const { name, kinds } of INJECTORS) {
      this.#kinds = kinds;
      this.#robot = await this.desktop.modules.use(name).catch(() => null);
      if (this.#robot) break;
    }
    const [mouse, touch, pen] = ['mouse', 'touch', 'pen'].map((kind) => this.#robot && this.#kinds.includes(kind));
    this.desktop.stream.logger.info('input injection', { mouse, pen, touch });
  }

  private isRtcOnWindows({ streamType }: Share) {
    return this.desktop.stream.platform.platform === 'windows' && streamType === StreamTypes.WEBRTC;
  }

  private async measure(share: Share) {
    const id = (await share.getStreamingDisplayId?.()) ?? -1;
    const isKnown = await this.knowsDisplay(share);
    const size = this.isRtcOnWindows(share) ? await this.findDisplay(id) : await this.robot.getScreenSize(id);
    if (share.isStopped) return;
    if (!isKnown) {
      this.screenSize = null;
      this.desktop.stream.logger.info('touches are off, because the user has chosen one of several displays');
    } else if (size) this.setScreenSize(size);
  }

  /** If there are several displays, the browser lets the user choose one, and doesn't tell which. */
  private async knowsDisplay({ streamType }: Share) {
    const { displays, extended } = this.desktop;
    return streamType !== StreamTypes.WEBRTC || (await extended.isOn()) || (await displays.list()).length < 2;
  }

  private async findDisplay(wanted: number): Promise<Geometry | null> {
    const { displays, extended, stream } = this.desktop;
    const list = await displays.list();
    const find = (id: number | null) => list.find((display) => Number(display.id) === id) ?? list[0];
    const display = find(wanted);
    if (!display) return null;
    const { height, left, scale, top, width } = display;
    if (!(await extended.isOn())) return { height, scale, width, x: left, y: top };
    // The second display lies to the right of the user's own. This `x` counts real pixels, not scaled ones.
    const own = find(await stream.platform.getAppDisplayId()) ?? display;
    return { height, scale, width, x: own.width * own.scale, y: 0 };
  }

  private handle = (message: unknown) => {
    const { logger, platform, socket } = this.desktop.stream;
    const contact = contactP(message);
    if (!contact.success) return logger.warn('input type proxy failed', { error: contact.error });
    const { down = false, name } = contact.value;
    // What was pressed before must be lifted, whatever the displays show by now.
    const isLifted = name === 'touch_tap' && !down;
    if (!socket.isSharingScreen || !(isLifted || this.isScreenSeen)) return;
    if (!platform.hasPermissionsToTouch) return this.desktop.wish(this.askForRight());
    this.inject(contact.value);
  };

  /** Whether people at the display see the screen that they touch. Otherwise they would press blindly. */
  private get isScreenSeen() {
    const { emergency, socket, streamer } = this.desktop.stream;
    // A press on the alert that covers this screen would acknowledge it.
    if (emergency.activeUnacknowledgedDeviceAlert) return false;
    return streamer?.shown.kind === 'screen' && !socket.frozen && this.screenSize !== null;
  }

  private async askForRight() {
    const { platform, router, socket } = this.desktop.stream;
    if (socket.showAccessibilityPermissionsModal) return;
    if (router.currentRouteName === `${ROOM}.stream-toolbar`) await router.transitionTo(ROOM);
    platform.show();
    socket.showAccessibilityPermissionsModal = true;
  }

  private inject(contact: Contact) {
    const { button, down = false, name, slot } = contact;
    const kind = this.kindOf(contact.type);
    const tap = name === 'touch_tap';
    const place = this.locate(contact, kind);
    const held: Held = { slot, ...place, tap, down };
    if (kind === 'touch') return this.#touches.update(held);
    if (kind === 'pen') {
      const { eraser, pressure, rotation, tilt_x, tilt_y } = contact;
      const pen = { ...held, eraser, pressure, rotation, tilt_x, tilt_y };
      // A pen that hovers touches nothing, so it isn't remembered as held.
      if (tap || down) this.#pens.update(pen);
      else this.desktop.wish(this.robot.pen([pen]));
      return;
    }
    if (slot !== 0) return;
    if (tap) this.desktop.wish(this.robot.mouseClick(place.x, place.y, down, button));
    else if (name === 'touch_move') this.desktop.wish(this.robot.mouseMove(place.x, place.y, down));
    else this.desktop.stream.logger.info('unknown event name:', { name });
  }

  /** The kind of input to inject. If the module doesn't know the wanted kind, this is the best kind that it knows. */
  private kindOf(type = '') {
    const wanted = ['mouse', 'pen'].includes(type) ? type : 'touch';
    return this.#kinds.includes(wanted) ? wanted : (this.#kinds.at(-1) ?? 'mouse');
  }

  private locate({ x: shownX, y: shownY }: Contact, kind: string) {
    const { logger, platform, streamer, targetAspectRatio } = this.desktop.stream;
    const isWindows = platform.platform === 'windows';
    if (!this.screenSize) logger.warn('screen size not set');
    const { height, scale, width, x: left, y: top } = this.screenSize ?? UNKNOWN;
    const shape = this.screenSize ? width / height : targetAspectRatio;
    const { x, y } = withoutBars(shownX, shownY, shape, targetAspectRatio);
    if (isWindows && kind === 'mouse') return { x: x * WHOLE, y: y * WHOLE };
    // On Windows, the list of displays counts scaled pixels, and the streamer counts real ones.
    const factor = streamer && this.isRtcOnWindows(streamer) ? scale : isWindows && kind === 'touch' ? 1 / scale : 1;
    return { x: x * width * factor + left, y: y * height * factor + top };
  }
}
