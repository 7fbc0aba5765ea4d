/** The baselines for the client's speed: the smallest application that its framework allows, and the search alone. */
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
