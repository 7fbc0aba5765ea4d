import App from './app.ts';
import { loadShell } from './services/platform/host/index.ts';

declare global {
  interface Window {
    /**
     * The page's boot script sets this promise when another version of the client should run in place of this one. It
     * resolves only if that version can't be opened, so that this version has to start.
     */
    otherVersion?: Promise<void>;
  }
}

await loadShell();
await window.otherVersion;
App.create();
