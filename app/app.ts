// Import the logger first, so that the log also has what the other modules report while they load.
import './lib/logger/index.ts';
import './lib/util/olderBrowsers.ts';
// This import lets components follow the changes of records. It must run before the client creates a record.
import '@warp-drive/ember/install';
import Application from '@ember/application';
import config from './config/index.ts';
import './styles/index.css';
import { registerInitializers } from './initializers.ts';
import modules from './modules.ts';

export default class App extends Application {
  name = 'duru';
  version = '0.0.0';
  modulePrefix = config.modulePrefix;
  podModulePrefix = config.podModulePrefix;
  modules = modules;
}

registerInitializers(App);
