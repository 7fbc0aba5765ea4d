import { createTypedEvented } from '../../lib/bases/typed-events.ts';

interface Events {
  body_click: [element: Element];
}

/** Tells other parts of the client about each click, even when the clicked element stops the event. */
export default class ClickService extends createTypedEvented<Events>() {
  registerClick(element: Element) {
    this.trigger('body_click', element);
  }

  registerGlobalClickHandler(handler: (element: Element) => void) {
    this.on('body_click', handler);
  }

  deregisterGlobalClickHandler(handler: (element: Element) => void) {
    this.off('body_click', handler);
  }
}
