import type { ComponentLike } from '@glint/template';
import { hasScreen } from '../../../screens.ts';
import type RouteRoom from '../route-room/index.ts';
import type { Feature, Place } from './index.ts';

/** Defines the button of a feature, for example what a press starts. */
export interface RoomAction {
  start: () => unknown;
  /** Runs when the user releases the button after holding it down for at least half a second. */
  startLong?: () => unknown;
  longIcon?: string;
  /** While this is true, the button is busy, even if `start` has ended: for example while a dialog is open. */
  inFlight?: boolean;
  disabled?: boolean;
  /** The dialogs of the action. They are always rendered, so they decide themselves when they are visible. */
  Dialogs?: ComponentLike<object>;
}

/**
 * The room's own screen creates an instance of each action and passes itself as `screen`. The round buttons in
 * the header have their own instances, without `screen`.
 */
type ActionClass = new (place: Place, screen?: RouteRoom) => RoomAction;

// The folder `NAME` holds the action of the feature NAME. A feature without an action only opens its screen.
const CLASSES = import.meta.glob<ActionClass>('./*/index.{ts,gts}', { eager: true, import: 'default' });

export class RoomActions {
  #own: Map<string, RoomAction>;

  constructor(
    private place: Place,
    screen?: RouteRoom,
  ) {
    this.#own = new Map(
      Object.entries(CLASSES).map(([path, Action]) => [path.split('/')[1] ?? '', new Action(place, screen)]),
    );
  }

  /**
   * Returns what the feature's button does. Returns `undefined` if the feature has no action, and no screen that it
   * could open.
   */
  of({ name, screen }: Feature): RoomAction | undefined {
    const own = this.#own.get(name);
    if (own || !screen) return own;
    const [screenName, ...segments] = screen;
    const route = `home.rooms.room.${screenName}`;
    if (!hasScreen(route)) return undefined;
    const { router } = this.place;
    // While the screen still loads, the user may go elsewhere, or stay. The button then no longer waits for the screen.
    // `resolve` must not get the event: this is the new transition, and the promise would wait for that.
    const replaced = () => new Promise<void>((resolve) => router.one('routeWillChange', () => resolve()));
    return { start: () => Promise.race([router.transitionTo(route, ...segments), replaced()]) };
  }

  get dialogs() {
    return [...this.#own.values()].flatMap(({ Dialogs }) => Dialogs ?? []);
  }
}
