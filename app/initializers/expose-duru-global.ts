import type Application from '@ember/application';

declare global {
  var Duru: Application | undefined;
}

/** Support staff and launch links reach the running client through the global `Duru`. */
export default {
  initialize(application: Application) {
    globalThis.Duru = application;
  },
};
