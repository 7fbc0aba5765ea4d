import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import Modifier, { type ArgsFor } from 'ember-modifier';
import { isDouble, latestPress, SETTLES_IN_MS, whenDrawn } from '../util/presses.ts';

interface Signature {
  Element: HTMLElement;
  Args: { Positional: [meaning?: unknown] };
}

/** A place where the user has seen a button. `button` is null if the button is still there, but does something else. */
interface Sight {
  button: Element | null;
  place: DOMRect;
  until: { at: number };
}

/** Some buttons begin to count the time of a press, or act as soon as the finger leaves them. */
const PRESS = ['touchstart', 'touchend', 'mousedown', 'click'] as const;
/** A slow computer may handle a press this long after it has happened. */
const REMEMBERED_MS = 10_000;

const isSame = (a: DOMRect, b?: DOMRect) => a.x === b?.x && a.y === b.y && a.width === b.width && a.height === b.height;
const contains = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x >= left && x <= right && y >= top && y <= bottom;

/**
 * A press in this element hits what the user has seen there. It does nothing if another button was in that place until
 * half a second ago: the list has moved under the finger, or "Stop" has become "Start". All other presses count at once.
 *
 *     <ul {{asSeen}}>…</ul>                 the buttons in this list may move or be exchanged
 *     <div {{asSeen this.display.id}}>…</div>   the buttons may stay, but do something else when this value changes
 *
 * Use it where a button does harm and somebody else can change its place or its meaning. Put it on an element that stays
 * during such a change, and that is new when the user opens something else, such as another tab.
 */
export default class AsSeenModifier extends Modifier<Signature> {
  #region?: HTMLElement;
  #meaning: unknown;
  #buttons?: Map<Element, DOMRect>;
  #before: Sight[] = [];
  #frame = 0;
  /** Until the region has come to rest for the first time, its buttons may move without another having been there. */
  #isOpening = true;
  /** The press that has opened this region. Its second half must not press a button here. */
  #opener = latestPress();
  #isDropped = false;
  #end = new AbortController();
  #observer = new MutationObserver(() => this.lookSoon());

  constructor(owner: Owner, args: ArgsFor<Signature>) {
    super(owner, args);
    registerDestructor(this, () => {
      this.#observer.disconnect();
      this.#end.abort();
      this.view.cancelAnimationFrame(this.#frame);
    });
  }

  modify(region: HTMLElement, [meaning]: [unknown?]) {
    if (!this.#region) this.watch(region);
    else if (meaning !== this.#meaning) {
      const until = whenDrawn(this.view);
      for (const place of this.#buttons?.values() ?? []) this.#before.push({ button: null, place, until });
    }
    this.#meaning = meaning;
  }

  /** The region may be in a window of its own, such as the floating toolbar. Each window has its own clock. */
  private get view() {
    return this.#region?.ownerDocument.defaultView ?? window;
  }

  private watch(region: HTMLElement) {
    this.#region = region;
    const { view } = this;
    const options = { capture: true, signal: this.#end.signal };
    region.addEventListener('pointerdown', this.begin, options);
    // Without `passive`, the browser would wait for this code each time before a finger scrolls.
    for (const name of PRESS) region.addEventListener(name, this.drop, { ...options, passive: name !== 'click' });
    // The user knows where the buttons are after scrolling.
    for (const name of ['scroll', 'resize']) view.addEventListener(name, this.follow, { ...options, passive: true });
    this.#observer.observe(region.ownerDocument.body, {
      attributeFilter: ['class', 'hidden', 'style'],
      characterData: true,
      childList: true,
      subtree: true,
    });
    this.lookSoon();
  }

  private measure() {
    const buttons = this.#region?.querySelectorAll('button') ?? [];
    return new Map([...buttons].map((button): [Element, DOMRect] => [button, button.getBoundingClientRect()]));
  }

  private follow = () => {
    if (!this.#frame) this.#buttons = this.measure();
  };

  private lookSoon() {
    this.#frame ||= this.view.requestAnimationFrame(this.look);
  }

  /** Notes which buttons have moved or gone since the last look. */
  private look = () => {
    this.view.cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    const seen = this.#buttons;
    const buttons = (this.#buttons = this.measure());
    const moved = [...(seen ?? [])].filter(([button, place]) => !isSame(place, buttons.get(button)));
    if (moved.length > 0 && !this.#isOpening) {
      const until = whenDrawn(this.view);
      const oldest = this.view.performance.now() - REMEMBERED_MS;
      this.#before = this.#before.filter((sight) => sight.until.at > oldest);
      for (const [button, place] of moved) this.#before.push({ button, place, until });
    }
    // The buttons may be sliding. Look until they stand still.
    if (!seen || moved.length > 0) this.lookSoon();
    else this.#isOpening = false;
  };

  private begin = (press: PointerEvent) => {
    this.#isDropped = this.isMeantForAnother(press);
  };

  private drop = (event: UIEvent) => {
    const isClick = event.type === 'click';
    if (!this.#isDropped && !(isClick && this.isMeantForAnother(event as MouseEvent))) return;
    event.stopPropagation();
    if (!isClick) return;
    event.preventDefault();
    this.#isDropped = false;
  };

  private isMeantForAnother(press: MouseEvent) {
    const button = (press.target as Element).closest('button');
    if (!button) return false;
    if (this.#frame) this.look();
    const recent = this.#before.filter(({ until }) => press.timeStamp - until.at < SETTLES_IN_MS);
    const isByKey = press.type === 'click' && press.detail === 0;
    if (!isByKey) {
      const isSecondHalf = this.#opener !== null && isDouble(this.#opener, press);
      return (
        isSecondHalf ||
        recent.some((sight) => sight.button !== button && contains(sight.place, press.clientX, press.clientY))
      );
    }
    // A key presses the button that has the focus, wherever that button is now.
    if (recent.some((sight) => sight.button === button)) return false;
    const { x, y, width, height } = button.getBoundingClientRect();
    return recent.some(({ place }) => contains(place, x + width / 2, y + height / 2));
  }
}
