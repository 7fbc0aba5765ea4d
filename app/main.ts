import App from './app.ts';
import { loadShell } from './services/platform/host/index.ts';

declare global {
  interface Window {
    /**
     * The page's boot script sets this when another version is chosen for this user. It settles only if that version
     * can't run, and this one has to start.
     */
    otherVersion?: Promise<void>;
  }
}

await loadShell();
await window.otherVersion;
App.create();
