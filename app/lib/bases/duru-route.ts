import Route from '@ember/routing/route';
import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import type Transition from '@ember/routing/transition';
import type IntlService from '../../services/intl/index.ts';
import type SessionService from '../../services/session/index.ts';
import type SocketService from '../../services/socket/index.ts';
import Logger from '../logger/index.ts';

export default class DuruRoute<Model = unknown> extends Route<Model> {
  @service declare intl: IntlService;

  logger = Logger.create(this);

  /** Returns the route's model, or undefined until it is loaded. */
  getCurrentModel() {
    return this.modelFor(this.routeName) as Model | undefined;
  }
}

/** A route for signed-in people. Others must sign in first, and then come to the screen that they wanted. */
export class AuthenticatedRoute<Model = unknown> extends DuruRoute<Model> {
  @service declare session: SessionService;

  beforeModel(transition: Transition): unknown {
    return void this.session.requireAuthentication(transition, 'index');
  }
}

/**
 * A screen with the controls of this client's own share. Without a share, for example after a reload, the room's first
 * screen opens instead.
 */
export class OwnShareRoute extends AuthenticatedRoute {
  @service declare router: RouterService;
  @service declare socket: SocketService;

  redirect() {
    if (this.socket.myDisplay) return;
    const { room_id } = this.paramsFor('home.rooms.room') as { room_id: string };
    this.router.replaceWith('home.rooms.room', room_id);
  }
}

/** A route for people who haven't signed in. Signed-in people are sent to the route `index` instead. */
export class UnauthenticatedRoute<Model = unknown> extends DuruRoute<Model> {
  @service declare session: SessionService;

  beforeModel(_transition?: Transition): unknown {
    return void this.session.prohibitAuthentication('index');
  }
}
