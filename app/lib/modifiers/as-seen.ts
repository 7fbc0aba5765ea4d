import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import Modifier, { type ArgsFor } from 'ember-modifier';
import { isDouble, isTooEarly, latestPress, PRESS, whenDrawn, type Moment } from '../util/presses.ts';

interface Signature {
  Element: HTMLElement;
  Args: { Named: { onlyMine?: boolean } };
}

/** Where a button is, and what it does according to its attribute `data-does`. */
interface Look {
  place: DOMRect;
  /** Where the button would be if the page hadn't scrolled since the last look. */
  unscrolled?: DOMRect;
  does?: string;
  since: Moment;
}

/** A place where the user has seen a button. `isOther` says that the button does something else since then. */
interface Sight {
  button: Element;
  place: DOMRect;
  isOther: boolean;
  until: Moment;
}

/** A slow computer may handle a press this long after it has happened. */
const REMEMBERED_MS = 10_000;

const LONG_AGO: Moment = { at: -Infinity };

const buttonAt = ({ target }: Event) => (target as Element).closest('button');
const isNear = (one: DOMRect, other?: DOMRect) =>
  other !== undefined && Math.abs(one.x - other.x) < 1 && Math.abs(one.y - other.y) < 1;
const contains = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x >= left && x <= right && y >= top && y <= bottom;

/**
 * A press in this element hits what the user has seen there. It does nothing if the button has come to its place less
 * than half a second ago, and another one was there before: the list has moved under the finger, or "Stop" has become
 * "Start". All other presses count at once.
 *
 *     <ul {{asSeen}}>…</ul>
 *
 * Use it where a button does harm and somebody else can change its place or its meaning. Put it on an element that stays
 * during such a change, and that is new when the user opens something else, such as another tab. If a button stays, but
 * can mean something else, give it the attribute `data-does` with a value that changes then. Leave the attribute out while
 * the button does no harm. A single button can have this modifier itself.
 *
 *     <ul {{asSeen onlyMine=true}}>…</ul>
 *
 * In this list, nobody else changes anything. Then only the second half of a double press is dropped, if the first half
 * has brought another button to that place.
 */
export default class AsSeenModifier extends Modifier<Signature> {
  #region?: HTMLElement;
  #buttons?: Map<Element, Look>;
  #before: Sight[] = [];
  #frame = 0;
  /** Is true until the region has come to rest or was pressed. Until then, its buttons may move. */
  #isOpening = true;
  /** The latest press, or its first half if it was a double press. At first, this is the press that has opened the region. */
  #first: { press: MouseEvent | null; button: Element | null } = { press: latestPress(), button: null };
  #isDropped = false;
  /** How far each part of the page is scrolled, and how high its content is. */
  #scrolled = new WeakMap<Element, { left: number; top: number; height: number }>();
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

  /** The region may be in a window of its own, such as the floating toolbar. Each window has its own clock. */
  private get view() {
    return this.#region?.ownerDocument.defaultView ?? window;
  }

  modify(region: HTMLElement, _: [], { onlyMine = false }: { onlyMine?: boolean }) {
    this.#region = region;
    const { view } = this;
    const options = { capture: true, signal: this.#end.signal };
    region.addEventListener('pointerdown', this.begin, options);
    // Without `passive`, the browser would wait for this code each time before a finger scrolls.
    for (const name of PRESS) region.addEventListener(name, this.drop, { ...options, passive: name !== 'click' });
    if (onlyMine) return;
    for (const name of ['scroll', 'resize']) view.addEventListener(name, this.follow, { ...options, passive: true });
    this.#observer.observe(region.ownerDocument.body, {
      attributeFilter: ['class', 'data-does', 'hidden', 'style'],
      characterData: true,
      childList: true,
      subtree: true,
    });
    this.lookSoon();
  }

  /** Returns where the buttons are now. Those that have changed are there since `now`. */
  private measure(now: Moment) {
    const region = this.#region;
    const buttons = region instanceof HTMLButtonElement ? [region] : (region?.querySelectorAll('button') ?? []);
    const look = (button: HTMLElement): Look => {
      const place = button.getBoundingClientRect();
      const { does } = button.dataset;
      const last = this.#buttons?.get(button);
      // Some browsers scroll along when a list grows above its visible part, so that this part stands still.
      const isStill = last?.does === does && (isNear(place, last?.place) || isNear(place, last?.unscrolled));
      return { place, does, since: isStill && last ? last.since : now };
    };
    return new Map([...buttons].map((button): [Element, Look] => [button, look(button)]));
  }

  /** When the user scrolls, all known places move along. After the first scroll, and in a new window size, look anew. */
  private follow = ({ target, type }: Event) => {
    const part = target instanceof Element ? target : this.#region?.ownerDocument.scrollingElement;
    if (!part) return;
    const { scrollLeft: left, scrollTop: top, scrollHeight: height, clientHeight } = part;
    const last = type === 'scroll' ? this.#scrolled.get(part) : undefined;
    this.#scrolled.set(part, { left, top, height });
    if (!last) {
      for (const [button, look] of this.#buttons ?? []) look.place = button.getBoundingClientRect();
      this.#before = [];
      return;
    }
    // A list that was scrolled to its end got shorter. The browser has scrolled by itself, and the user doesn't expect it.
    if (height < last.height && top + clientHeight >= height - 1) return;
    const scroll = ({ x, y, width, height: size }: DOMRect) =>
      new DOMRect(x - left + last.left, y - top + last.top, width, size);
    for (const [button, look] of this.#buttons ?? []) {
      if (!part.contains(button)) continue;
      look.unscrolled ??= look.place;
      look.place = scroll(look.place);
    }
    for (const sight of this.#before) sight.place = scroll(sight.place);
    // `unscrolled` must be fresh when the browser next scrolls along with a list that grows.
    this.lookSoon();
  };

  private lookSoon() {
    this.#frame ||= this.view.requestAnimationFrame(this.look);
  }

  /** Notes which buttons have changed or gone since the last look. */
  private look = () => {
    this.view.cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    const seen = this.#buttons;
    const now = this.#isOpening ? { ...LONG_AGO } : whenDrawn(this.view);
    const buttons = (this.#buttons = this.measure(now));
    const changed = [...(seen ?? [])].filter(([button, { since }]) => buttons.get(button)?.since !== since);
    if (changed.length > 0 && !this.#isOpening) {
      const oldest = this.view.performance.now() - REMEMBERED_MS;
      this.#before = this.#before.filter((sight) => sight.until.at > oldest);
      for (const [button, { does, place }] of changed) {
        const doesNow = buttons.get(button)?.does;
        this.#before.push({ button, place, isOther: doesNow !== undefined && doesNow !== does, until: now });
      }
    }
    // The buttons may be sliding. Look until they stand still.
    if (!seen || changed.length > 0) this.lookSoon();
    else this.#isOpening = false;
  };

  private begin = (press: PointerEvent) => {
    if (!this.isSecondHalf(press)) this.#first = { press, button: buttonAt(press) };
    this.#isDropped = this.isMeantForAnother(press);
    this.#isOpening = false;
  };

  private drop = (event: UIEvent) => {
    const isClick = event.type === 'click';
    if (isClick && event.detail === 0) this.#isDropped = false;
    if (!this.#isDropped && !(isClick && this.isMeantForAnother(event as MouseEvent))) return;
    event.stopImmediatePropagation();
    if (!isClick) return;
    event.preventDefault();
    this.#isDropped = false;
  };

  private isSecondHalf(press: MouseEvent) {
    return this.#first.press !== null && isDouble(this.#first.press, press);
  }

  private isMeantForAnother(press: MouseEvent) {
    const button = buttonAt(press);
    if (!button) return false;
    if (this.#frame) this.look();
    const recent = this.#before.filter(({ until }) => isTooEarly(press, until));
    // A key presses the button that has the focus, wherever that button is now.
    if (press.type === 'click' && press.detail === 0)
      return recent.some((sight) => sight.button === button && sight.isOther);
    if (this.isSecondHalf(press) && this.#first.button !== button) return true;
    if (!isTooEarly(press, this.#buttons?.get(button)?.since ?? LONG_AGO)) return false;
    const { clientX, clientY } = press;
    return recent.some(
      (sight) => (sight.button !== button || sight.isOther) && contains(sight.place, clientX, clientY),
    );
  }
}
