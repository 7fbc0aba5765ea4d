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

  /** What this route resolved; nothing while it hasn't. */
  getCurrentModel() {
    return this.modelFor(this.routeName) as Model | undefined;
  }
}

/** For signed-in people only. The move is kept and taken up again after the sign-in. */
export class AuthenticatedRoute<Model = unknown> extends DuruRoute<Model> {
  @service declare session: SessionService;

  beforeModel(transition: Transition): unknown {
    return void this.session.requireAuthentication(transition, 'index');
  }
}

/** For the controls of this client's own share. A page that was loaded anew shares nothing, and opens the room instead. */
export class OwnShareRoute extends AuthenticatedRoute {
  @service declare router: RouterService;
  @service declare socket: SocketService;

  redirect() {
    if (this.socket.myDisplay) return;
    const { room_id } = this.paramsFor('home.rooms.room') as { room_id: string };
    this.router.replaceWith('home.rooms.room', room_id);
  }
}

/** For people who are yet to sign in. */
export class UnauthenticatedRoute<Model = unknown> extends DuruRoute<Model> {
  @service declare session: SessionService;

  beforeModel(_transition?: Transition): unknown {
    return void this.session.prohibitAuthentication('index');
  }
}
