import App from './app.ts';
import { loadShell } from './services/platform/host/index.ts';

declare global {
  interface Window {
    /**
     * The page's boot script sets this promise when the backend has chosen another version of the client for this user.
     * It settles only if the other version can't run, so that this version has to start.
     */
    otherVersion?: Promise<void>;
  }
}

await loadShell();
await window.otherVersion;
App.create();
