import type { ComponentLike } from '@glint/template';
import { hasScreen } from '../../../screens.ts';
import type RouteRoom from '../route-room/index.ts';
import type { Feature, Place } from './index.ts';

/** What a press on a feature does. The button stays busy until the promise that `start` returns has ended. */
export interface RoomAction {
  start: () => unknown;
  /** For a press of half a second, with an icon of its own. */
  startLong?: () => unknown;
  longIcon?: string;
  /** Keeps the button busy for longer than `start` does: while a question is open, say. */
  inFlight?: boolean;
  disabled?: boolean;
  /** What the action asks the user. It stands on the page all the time, so it decides itself when to show. */
  Dialogs?: ComponentLike<object>;
}

/**
 * One instance for the room's own screen, which gets that screen as `screen`, and one for the header of each other
 * screen in the room.
 */
type ActionClass = new (place: Place, screen?: RouteRoom) => RoomAction;

// The folder `NAME` holds the action of the feature NAME. A feature without one just opens its screen.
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

  /** Nothing while neither the feature's action nor its screen exists. */
  of({ name, screen }: Feature): RoomAction | undefined {
    const own = this.#own.get(name);
    if (own || !screen) return own;
    const [screenName, ...segments] = screen;
    const route = `home.rooms.room.${screenName}`;
    if (!hasScreen(route)) return undefined;
    return { start: () => this.place.router.transitionTo(route, ...segments) };
  }

  get dialogs() {
    return [...this.#own.values()].flatMap(({ Dialogs }) => Dialogs ?? []);
  }
}
