import App from './app.ts';
import { loadShell } from './services/platform/host/index.ts';

declare global {
  interface Window {
    /** Settles when the page has found out that another version, which was chosen for this user, can't run. */
    otherVersion?: Promise<void>;
  }
}

await loadShell();
await window.otherVersion;
App.create();
