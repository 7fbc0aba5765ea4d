import { modifier } from 'ember-modifier';
import { isDouble, PRESS, rememberPress } from '../../../lib/util/presses.ts';

/** What lies over a screen and can close after a press: dialogs, panels, alerts, notices and lists of options. */
const LAYER = '[data-layer], .ember-basic-dropdown-content';

const layerAt = ({ target }: Event) => (target as Element).closest(LAYER);
const isOpen = (layer: Element) => layer.isConnected && !layer.closest('[inert]');

/**
 * When a press has closed a dialog or another layer, the second half of a double press presses nothing on the screen
 * beneath.
 */
export const dropSecondHalf = modifier((page: HTMLElement) => {
  /** The latest press, if it began in a layer or is the second half of such a press. */
  let latest: { layer: Element; press: PointerEvent } | null = null;
  let isDropped = false;
  const begin = (press: PointerEvent) => {
    rememberPress(press);
    isDropped = false;
    // Keep the first half. If each dropped press counted as a new first half, somebody who goes on pressing fast, for
    // example in an emergency, would press nothing at all.
    if (latest && !layerAt(press) && isDouble(latest.press, press)) return;
    const layer = layerAt(press);
    latest = layer ? { layer, press } : null;
  };
  // The layer may also close during the press. The click of a finger then goes to what lies beneath.
  const drop = (event: UIEvent) => {
    const isByKey = event.type === 'click' && event.detail === 0;
    if (!latest || isDropped || isByKey || isOpen(latest.layer) || layerAt(event)) return;
    event.stopPropagation();
    if (event.type !== 'click') return;
    event.preventDefault();
    isDropped = true;
  };
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  page.addEventListener('pointerdown', begin, options);
  // Without `passive`, the browser would wait for this code each time before a finger scrolls.
  for (const name of PRESS) page.addEventListener(name, drop, { ...options, passive: name !== 'click' });
  return () => listening.abort();
});
