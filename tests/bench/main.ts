/** What the client is measured against: the least that an application of its framework can be, and its bare search. */
import Application from '@ember/application';
import EmberRouter from '@ember/routing/router';
import { precompileTemplate } from '@ember/template-compilation';
import { searchRooms } from 'duru/services/cache/search.ts';

class Router extends EmberRouter {
  location = 'none' as const;
}

class Baseline extends Application {
  modules = {
    './router': { default: Router },
    './templates/application': { default: precompileTemplate('<p>Nothing here</p>', { strictMode: true }) },
  };
}

Object.assign(window, { searchRooms });
Baseline.create();
