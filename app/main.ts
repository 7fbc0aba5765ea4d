import App from './app.ts';
import { loadShell } from './services/platform/host/index.ts';

await loadShell();
App.create();
