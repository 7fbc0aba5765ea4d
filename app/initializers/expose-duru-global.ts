import type Application from '@ember/application';

declare global {
  var Duru: Application | undefined;
}

/** Makes the running application available as `Duru` in the browser's console. */
export default {
  initialize(application: Application) {
    globalThis.Duru = application;
  },
};
