/**
 * Simulates the plugin that sends a phone's screen over WebRTC. In its place, another page of the browser captures and
 * sends this computer's screen.
 */
import { fileURLToPath } from 'node:url';
import type { Pipe } from '../desktop/pipe.ts';
import type { Site } from '../desktop/site.ts';
import { openPage, type OpenPage } from '../scripted/pages.ts';

const PAGE = fileURLToPath(new URL('encoder.html', import.meta.url));

/** Answers a call of the client's page, with a result or an error. With `goesOn`, more answers will follow. */
type Tell = (value: unknown, goesOn?: boolean) => void;

/** The client runs in a browser page that simulates a phone. `phone` is the id of this page. */
export function createEncoder(pipe: Pipe, site: Site, phone: string) {
  let page: Promise<OpenPage> | undefined;

  async function start(args: unknown[], says: Tell) {
    let isLoaded = () => {};
    const loaded = new Promise<void>((resolve) => (isLoaded = resolve));
    const opened = await openPage(pipe, site.address(PAGE), {
      begins: () => {},
      loaded: () => isLoaded(),
      closed: () => says({ type: 'stopped' }),
      told: (text) => says(JSON.parse(text), true),
    });
    await loaded;
    await opened.run(`start(${args.map((value) => JSON.stringify(value)).join()})`);
    return opened;
  }

  async function follow(action: string, args: unknown[], says: Tell) {
    if (action === 'startScreenShare') {
      page = start(args, says);
      await page;
      // The encoder's window has opened above the phone's window, so bring the phone's back.
      pipe.tell('Target.activateTarget', { targetId: phone });
    } else if (action === 'stopScreenShare') {
      const running = await page;
      page = undefined;
      running?.close();
      says(null);
    } else {
      await (await page)?.run(`${action}(${args.map((value) => JSON.stringify(value)).join()})`);
      says(null);
    }
  }

  return {
    run: (action: string, args: unknown[], says: Tell, fails: Tell) =>
      void follow(action, args, says).catch((error: Error) => fails(error.message)),
  };
}
