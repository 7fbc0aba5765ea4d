import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import Modifier, { type ArgsFor } from 'ember-modifier';
import { isDouble, latestPress, SETTLES_IN_MS, whenDrawn } from '../util/presses.ts';

interface Signature {
  Element: HTMLElement;
  Args: { Named: { onlyMine?: boolean } };
}

/** Where a button is, and what it does according to its attribute `data-does`. */
interface Look {
  place: DOMRect;
  does?: string;
}

/** A place where the user has seen a button. `isOther` says that the button does something else since then. */
interface Sight {
  button: Element;
  place: DOMRect;
  isOther: boolean;
  until: { at: number };
}

/** Some buttons begin to count the time of a press, or act as soon as the finger leaves them. */
const PRESS = ['touchstart', 'touchend', 'mousedown', 'click'] as const;
/** A slow computer may handle a press this long after it has happened. */
const REMEMBERED_MS = 10_000;

const buttonAt = ({ target }: Event) => (target as Element).closest('button');
const isSame = ({ does, place: { x, y } }: Look, now?: Look) =>
  now?.does === does && now?.place.x === x && now.place.y === y;
const contains = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x >= left && x <= right && y >= top && y <= bottom;

/**
 * A press in this element hits what the user has seen there. It does nothing if another button was in that place until
 * half a second ago: the list has moved under the finger, or "Stop" has become "Start". All other presses count at once.
 *
 *     <ul {{asSeen}}>…</ul>
 *
 * Use it where a button does harm and somebody else can change its place or its meaning. Put it on an element that stays
 * during such a change, and that is new when the user opens something else, such as another tab. If a button stays, but
 * can mean something else, give it the attribute `data-does` with a value that changes then. A single button can have
 * this modifier itself.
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
  /** Until the region has come to rest for the first time, its buttons may move without another having been there. */
  #isOpening = true;
  /** The latest press, or its first half if it was a double press. At first, this is the press that has opened the region. */
  #first: { press: MouseEvent | null; button: Element | null } = { press: latestPress(), button: null };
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

  private measure() {
    const region = this.#region;
    const buttons = region instanceof HTMLButtonElement ? [region] : (region?.querySelectorAll('button') ?? []);
    const look = (button: HTMLElement): Look => ({
      place: button.getBoundingClientRect(),
      does: button.dataset.does,
    });
    return new Map([...buttons].map((button): [Element, Look] => [button, look(button)]));
  }

  /**
   * Follows a scroll. The browser also scrolls by itself, when a list that was scrolled to its end gets shorter. The user
   * doesn't expect that.
   */
  private follow = () => {
    const buttons = this.measure();
    const isSameList =
      buttons.size === this.#buttons?.size && [...buttons.keys()].every((one) => this.#buttons?.has(one));
    if (isSameList) this.#buttons = buttons;
    else this.look();
  };

  private lookSoon() {
    this.#frame ||= this.view.requestAnimationFrame(this.look);
  }

  /** Notes which buttons have changed or gone since the last look. */
  private look = () => {
    this.view.cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    const seen = this.#buttons;
    const buttons = (this.#buttons = this.measure());
    const changed = [...(seen ?? [])].filter(([button, before]) => !isSame(before, buttons.get(button)));
    if (changed.length > 0 && !this.#isOpening) {
      const until = whenDrawn(this.view);
      const oldest = this.view.performance.now() - REMEMBERED_MS;
      this.#before = this.#before.filter((sight) => sight.until.at > oldest);
      for (const [button, { does, place }] of changed) {
        this.#before.push({ button, place, isOther: buttons.get(button)?.does !== does, until });
      }
    }
    // The buttons may be sliding. Look until they stand still.
    if (!seen || changed.length > 0) this.lookSoon();
    else this.#isOpening = false;
  };

  private begin = (press: PointerEvent) => {
    if (!this.isSecondHalf(press)) this.#first = { press, button: buttonAt(press) };
    this.#isDropped = this.isMeantForAnother(press);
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
    const recent = this.#before.filter(({ until }) => press.timeStamp - until.at < SETTLES_IN_MS);
    // A key presses the button that has the focus, wherever that button is now.
    if (press.type === 'click' && press.detail === 0)
      return recent.some((sight) => sight.button === button && sight.isOther);
    if (this.isSecondHalf(press) && this.#first.button !== button) return true;
    const { clientX, clientY } = press;
    return recent.some(
      (sight) => (sight.button !== button || sight.isOther) && contains(sight.place, clientX, clientY),
    );
  }
}
