import type Application from '@ember/application';

declare global {
  var Duru: Application | undefined;
}

/**
 * Makes the running client reachable through the global `Duru`, for example for support staff in the browser's console.
 */
export default {
  initialize(application: Application) {
    globalThis.Duru = application;
  },
};
