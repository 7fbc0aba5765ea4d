/*
 * Puts the client behind a local proxy that demands a login, and checks how the user is asked for
 * it. The `schoolProxy` fixture serves plain requests and tunnels and records whom it refuses,
 * while `start` sends the browser through it. Tests then take the window from `question` and hand
 * it to `answer`, which fills it in and waits until it has closed. The last test opens the page
 * with the question directly, without the desktop client.
 */
import { once } from 'node:events';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { createServer, request, type IncomingMessage } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { enterRoom, expect, test as base, type Desktop } from './desktop.ts';
import { stored } from './stored.ts';

/**
 * The signs have a meaning in addresses, and the é needs more than ASCII, so a wrong step of
 * encoding or decoding changes the password and the proxy refuses it.
 */
const PASSWORD = 'p=a&s s%20é';

interface Proxy {
  port: number;
  /** The user names that the proxy has refused. A request without a user name adds an empty text. */
  refused: string[];
}

/** A proxy that lets only Ada pass. */
const test = base.extend<{ schoolProxy: Proxy }>({
  schoolProxy: async ({}, use) => {
    // The proxy and the test share this one array. A test must empty it in place, by its length,
    // because the proxy wouldn't see a new array.
    const refused: string[] = [];
    // The header reads `Basic` and then the login in Base64. A decoded `ada:wrong` adds `ada` to
    // the list and leaves the password out.
    function refuses({ headers }: IncomingMessage) {
      const [, code = ''] = (headers['proxy-authorization'] ?? '').split(' ');
      const text = Buffer.from(code, 'base64').toString();
      if (text === `ada:${PASSWORD}`) return false;
      refused.push(text.split(':')[0] ?? '');
      return true;
    }
    const challenge = 'Basic realm="Science wing", charset="UTF-8"';
    const server = createServer((incoming, response) => {
      if (refuses(incoming)) return void response.writeHead(407, { 'Proxy-Authenticate': challenge }).end();
      const { headers, method, url = '' } = incoming;
      // A browser sends a proxy the whole address in the request line, so `url` can be requested
      // as it is.
      const passed = request(url, { headers, method }, (answer) => {
        response.writeHead(answer.statusCode ?? 502, answer.headers);
        answer.pipe(response);
      });
      passed.on('error', () => response.destroy());
      incoming.pipe(passed);
    });
    // Sockets go through a tunnel.
    server.on('connect', (incoming, socket) => {
      // Without a listener, an error on this socket would be thrown in the test's own process.
      socket.on('error', () => {});
      if (refuses(incoming)) {
        // A CONNECT request comes with a bare socket and no response object, so the refusal is
        // written out by hand.
        return void socket.end(`HTTP/1.1 407 Who?\r\nProxy-Authenticate: ${challenge}\r\nContent-Length: 0\r\n\r\n`);
      }
      // CONNECT names only host and port, and the scheme makes them parseable. URL drops the
      // default port of http: `gate:80` gives an empty port, hence the fallback, while `gate:443`
      // keeps 443.
      const { hostname, port } = new URL(`http://${incoming.url}`);
      const passed = connect(Number(port || 80), hostname, () => {
        // The client may send as soon as it reads this answer, so it is written only once the
        // target is connected.
        socket.write('HTTP/1.1 200 OK\r\n\r\n');
        socket.pipe(passed).pipe(socket);
      });
      passed.on('error', () => socket.destroy());
      socket.on('close', () => passed.destroy());
    });
    server.listen(0, '127.0.0.1');
    // Port 0 lets the system choose a free port, which is known only after the server listens.
    await once(server, 'listening');
    await use({ port: (server.address() as AddressInfo).port, refused });
    server.closeAllConnections();
    server.close();
  },
});

/**
 * Chromium reaches loopback addresses without a proxy unless `<-loopback>` takes that exception
 * away. `duru.localhost` stays exempt. The flags follow `...env`, so they win over flags given
 * there.
 */
const start = (desktop: Desktop, { port }: Proxy, env = {}) =>
  desktop.start({
    env: {
      ...env,
      DURU_BROWSER_FLAGS: `--remote-debugging-port=0 --proxy-server=127.0.0.1:${port} --proxy-bypass-list=<-loopback>;duru.localhost`,
    },
  });

/** The addresses of all windows, so that a failure tells which window is too many. */
const windows = (page: Page) =>
  page
    .context()
    .pages()
    .map((each) => each.url());

/** The window that asks for the credentials. */
async function question(page: Page, port: number) {
  const find = () =>
    page
      .context()
      .pages()
      .find((other) => other.url().includes('/proxy/'));
  await expect.poll(() => Boolean(find())).toBe(true);
  const asked = find() ?? page;
  // The proxy calls its realm "Science wing", and the window shows the space as an underscore.
  await expect(asked.getByText(`for "Science_wing" at 127.0.0.1:${port}`)).toBeVisible();
  return asked;
}

async function answer(asked: Page, username: string, password: string) {
  await asked.getByLabel('Username').fill(username);
  await asked.getByLabel('Password').fill(password);
  // Waiting starts before the click, since the window could close before a later listener is
  // there.
  const closed = asked.waitForEvent('close');
  await asked.getByRole('button', { name: 'Log In' }).click();
  await closed;
}

/** Resolves with everything that the application has logged. */
async function logs({ folder }: Desktop) {
  const place = join(folder, 'profile', 'Logs');
  const names = await readdir(place);
  return (await Promise.all(names.map((name) => readFile(join(place, name), 'utf8')))).join('\n');
}

test('a proxy gets its credentials from the user, who may mistype them', async ({
  box: _box,
  desktop,
  schoolProxy,
}) => {
  // The system's credential store waits for somebody to unlock it.
  const silent = join(desktop.folder, 'silent');
  await mkdir(silent);
  // This folder comes first in PATH, so the script runs in place of an installed `secret-tool` and
  // gives no answer for a minute.
  await writeFile(join(silent, 'secret-tool'), '#!/bin/sh\nexec sleep 60\n', { mode: 0o755 });
  const env = { PATH: `${silent}:${process.env.PATH}` };
  const page = await start(desktop, schoolProxy, env);
  await answer(await question(page, schoolProxy.port), 'ada', 'wrong');
  // `answer` has waited for the first window to close, so this finds a new one.
  const again = await question(page, schoolProxy.port);
  await expect(again.getByLabel('Username')).toHaveValue('ada');
  expect(schoolProxy.refused).toContain('ada');
  await answer(again, 'ada', PASSWORD);
  await enterRoom(page);
  expect(windows(page)).toHaveLength(1);
  // The client keeps the login itself when the credential store hasn't answered in time.
  await expect.poll(() => stored(page)).toContain('duru:proxy-login');
  // The next start needs no answer, and the proxy refuses nobody by name.
  schoolProxy.refused.length = 0;
  await desktop.close();
  const later = await start(desktop, schoolProxy, env);
  await expect(later.getByLabel('Room Filter')).toBeVisible();
  expect(windows(later)).toHaveLength(1);
  // Empty texts stem from requests that carried no login, and are allowed here.
  expect(schoolProxy.refused.filter(Boolean)).toEqual([]);
  const written = await logs(desktop);
  expect(written).toContain('[host] started');
  // The expectation before shows that the logs were really read, so the missing password means
  // something.
  expect(written).not.toContain(PASSWORD);
});

test('who closes the question of a proxy can go on, and answer it later', async ({ desktop, schoolProxy }) => {
  const page = await start(desktop, schoolProxy);
  await (await question(page, schoolProxy.port)).close();
  await expect(page.getByText('Failed to load organisations.')).toBeVisible();
  // The client has tried again meanwhile, and has not asked the user again.
  expect(windows(page)).toHaveLength(1);

  // Loading the page anew makes the client ask again, and so does the organisation code entered
  // further down.
  await page.evaluate(() => location.reload());
  await (await question(page, schoolProxy.port)).close();
  const code = page.getByLabel('Organisation Code');
  await code.fill('harbourview');
  await code.press('Enter');
  await answer(await question(page, schoolProxy.port), 'ada', PASSWORD);
  await expect(page.getByRole('button', { name: 'Harbourview School' })).toBeVisible();
});

test('the page takes what its address says letter by letter', async ({ page }) => {
  // Nothing may be decoded: `100%25` must appear as typed and not as `100%`. Only the first equals
  // sign separates name and value, so `a=b==` stays whole.
  const cases: [username: string, password: string][] = [
    ['ada', 'a=b=='],
    ['100%25', '%41'],
    ['', ''],
  ];
  for (const [username, password] of cases) {
    await page.goto('about:blank'); // otherwise only the fragment would change, without a new load
    await page.goto(`/proxy/proxy.html#realm=School&host=gate&port=3128&username=${username}&password=${password}`);
    await expect(page.getByText('Please enter a username and password for "School" at gate:3128')).toBeVisible();
    await expect(page.getByLabel('Username')).toHaveValue(username);
    await expect(page.getByLabel('Password')).toHaveValue(password);
  }
});
