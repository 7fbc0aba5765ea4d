import config from '../config/index.ts';
import DuruStorage from './duru-storage.ts';

/** Keeps who is signed in, and what else the session remembers. */
export default class ApplicationStore extends DuruStorage {
  key = config.sessionKey;
  secretPaths = ['config.proxy_password'];
}
