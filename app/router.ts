import { getOwner } from '@ember/owner';
import type Route from '@ember/routing/route';
import EmberRouter from '@ember/routing/router';
import config from './config/index.ts';
import { loadScreen } from './screens.ts';

/**
 * Opens the start screen when the address can't be decoded, because neither the framework nor a route could read it.
 * Such an address can come from a link that was cut off.
 */
function leaveUnreadableAddress() {
  try {
    decodeURIComponent(location.pathname + location.search);
  } catch {
    history.replaceState(null, '', document.baseURI);
  }
}

export default class Router extends EmberRouter {
  location = config.locationType;
  /** The router puts the folder of the page's `base` element before this root. */
  rootURL = '/';

  /** Makes each transition wait until its screens are loaded. The old screen stays until then. */
  setupRouter() {
    const owner = getOwner(this);
    // Create the service `back-button` first: it must hear of the browser's back button before the router does.
    owner?.lookup('service:back-button');
    leaveUnreadableAddress();
    const isSetUp = super.setupRouter();
    // eslint-disable-next-line ember/no-private-routing-service -- no public hook can hold up every route of a move
    const routes = this._routerMicrolib;
    const getRoute = routes.getRoute.bind(routes) as (name: string) => Route;
    routes.getRoute = (name: string) =>
      (owner && loadScreen(owner, name)?.then(() => getRoute(name))) ?? getRoute(name);
    return isSetUp;
  }
}

Router.map(function () {
  this.route('confirm');
  this.route('forgot');
  this.route('guest');
  this.route('login');
  this.route('reconfirm');
  this.route('register');
  this.route('select-org');
  this.route('box-setup', { path: '/box-setup/:stage' });
  this.route('delete-account');
  this.route('eula');
  this.route('home', function () {
    this.route('announcements');
    this.route('device-alert');
    this.route('emergency-announcements', { path: '/emergency-announcements/:emergency_id' });
    this.route('messages');
    this.route('rooms', function () {
      this.route('room', { path: '/room/:room_id' }, function () {
        this.route('announcements');
        this.route('applets');
        this.route('camera-preview');
        this.route('classroom-stream');
        this.route('clocks');
        this.route('direct-video', { path: '/direct-video/:type' });
        this.route('give-control');
        this.route('share-link');
        this.route('share-message');
        this.route('stream-stats', { path: '/stream-stats/:display_id' });
        this.route('stream-toolbar');
        this.route('play-content-toolbar', { path: '/play-content-toolbar/:display_id' });
        this.route('student-assessment');
        this.route('student-polling');
        this.route('whiteboard', { path: '/whiteboard/:back_route/:url' });
      });
    });
  });
  this.route('pairing');
  this.route('school-safety');
  this.route('switch', { path: '/switch/:mode/:org_name' });
  this.route('update');
  this.route('get-native');
  this.route('use-desktop');
  this.route('unknown', { path: '/*address' });
});
