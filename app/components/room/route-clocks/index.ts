import DuruComponent from '../../../lib/bases/duru-component.ts';

/** Puts clocks, stopwatches and timers on the displays. Both layouts extend this class. */
export default class RouteClocks extends DuruComponent {
  /** Others may have started what runs there. */
  get showControls() {
    return this.socket.widgetDisplays.length > 0;
  }
}
