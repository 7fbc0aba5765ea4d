/*
 * Drives the desktop client against a box whose room the tests read directly, so a share is judged
 * by what arrives there and not by what the page claims. Windows of one plain colour stand for the
 * programs that a user shares. The tests press the client's buttons, then poll the room for its
 * displays and for the colour of the frames received. Page, desktop and box run independently, so
 * steps wait for the effect of earlier ones: a window is listed before it is chosen, and a share
 * is ready before it is paused.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { colourOf, type Box } from '../../peers/box/index.ts';
import type { Frame } from '../../peers/box/picture.ts';
import { playersOf } from '../../peers/box/subjects/content/index.ts';
import { startStream } from '../../peers/box/subjects/streams/streams.ts';
import type { DesktopApi } from '../../shells/desktop/api.ts';
import { MARK } from '../../shells/desktop/capture.ts';
import { makeLongFilm, openContent, pdf, titles } from './content.ts';
import { BEN, button, chooseFile, type Desktop, enterRoom, expect, test } from './desktop.ts';

/**
 * The colours lie far enough apart that a picture within 30 of one can't be within 30 of another.
 * LESSON and NOTES differ by up to 160 (200 against 40), NOTES and GREEN by up to 90 (250 against
 * 160), and LESSON is 200 away from black.
 */
const LESSON = [200, 40, 90];
const NOTES = [40, 160, 60];
const GREEN = [0, 250, 0];

/** Opens a window of one colour, as another program would. */
async function openLesson(desktop: Desktop, title = 'Lesson', colour = LESSON) {
  // The default colour becomes rgb:c8/28/5a. X scales each part by its number of digits, so a part
  // from 1 to 15, written with one digit, would come out far brighter than meant: 10 gives "a",
  // which is two thirds of full brightness.
  desktop.open(
    'xmessage',
    '-geometry',
    '800x600',
    '-bg',
    `rgb:${colour.map((part) => part.toString(16)).join('/')}`,
    '-title',
    title,
    ' ',
  );
  // The program starts on its own time. Until the window manager lists its window, commands that
  // look for it by title find nothing.
  await expect.poll(() => desktop.command('wmctrl', '-l')).toContain(title);
}

/**
 * Makes a window fill the screen. This can need several tries: a window that was chosen has another name for a moment,
 * and a new window may miss the command.
 */
async function fillScreen(desktop: Desktop, title: string) {
  await expect(async () => {
    await desktop.command('wmctrl', '-r', title, '-b', 'add,fullscreen');
    // The list has one line for each window, with the title last, hence endsWith. While no line
    // has the title, find gives undefined, the match fails, and toPass tries the command again.
    const windows = (await desktop.command('wmctrl', '-lG')).split('\n');
    expect(windows.find((line) => line.endsWith(title))).toMatch(/ 1600 +900 /);
  }).toPass();
}

/** How much the colour in the middle of the display differs from this colour. */
function distance(box: Box, wanted = LESSON, frame = [...box.room.receivers.values()][0]?.lastFrame) {
  // The result is the largest difference of the three parts: [190, 50, 95] against LESSON gives
  // 10, 10 and 5, so 10. Without a frame, black is compared, which is 200 away from LESSON, so a
  // poll goes on until a picture arrives. An undefined third argument also takes the default, the
  // last frame of the first receiver.
  const colour = frame ? colourOf(frame) : [0, 0, 0];
  return Math.max(...wanted.map((value, index) => Math.abs(value - (colour[index] ?? 0))));
}

/**
 * The dialog's last button has the same name as the one that opens it, so it is looked up inside
 * the dialog. The title must match a single element there, or Playwright refuses the click.
 */
async function chooseWindow(page: Page, title: string) {
  await button(page, 'Share Window').click();
  const dialog = page.getByRole('dialog', { name: 'Share a window' });
  await dialog.getByText(title).click();
  await dialog.getByRole('button', { name: 'Share Window' }).click();
}

/**
 * Needs a page that is already in a room. It returns once the window is chosen, not once its
 * picture has arrived, so callers poll for the colour.
 */
async function shareWindow(page: Page, desktop: Desktop) {
  await openLesson(desktop);
  await chooseWindow(page, 'Lesson');
}

/** Goes from the start of the application to the lesson's window on the display. */
async function shareLesson(desktop: Desktop, box: Box) {
  const page = await desktop.start();
  await enterRoom(page);
  await shareWindow(page, desktop);
  await expect.poll(() => distance(box)).toBeLessThan(30);
  return page;
}

/** Presses a button without the mouse or the keyboard, which pages miss while their window grows. */
const click = (page: Page, name: string) => button(page, name).last().dispatchEvent('click');

/**
 * The second canvas appears when drawing is possible. Tests that draw click on this same one.
 */
async function annotate(page: Page) {
  await button(page, 'Annotate').click();
  await page.locator('canvas').nth(1).waitFor();
}

test('the whole screen, or a window from the client’s own list, reaches the display without a question', async ({
  box,
  desktop,
}) => {
  const page = await shareLesson(desktop, box);
  // Names match in part unless exact is set, so "Stop" would also match a name such as "Stop
  // Presenting".
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect.poll(() => box.room.displays).toEqual([]);

  // The oldest boxes can't show a single window.
  await expect(button(page, 'Share Window')).toBeVisible();
  box.reset({ profile: 'old' });
  // Waiting for this button first shows that the page is back with the old box. Without it, the
  // check for the hidden button would pass while no buttons are there at all.
  await expect(button(page, 'Share Link')).toBeVisible();
  await expect(button(page, 'Share Window')).toBeHidden();
  box.reset();
  await expect(button(page, 'Share Window')).toBeVisible();

  // The whole screen is shared next, so its middle has the lesson's colour only if this window
  // covers it.
  await fillScreen(desktop, 'Lesson');
  await page.getByRole('button', { name: 'Share Screen' }).click();
  await expect.poll(() => distance(box)).toBeLessThan(30);
});

test('a minimised window is shared without a question, and keeps the letters of its title', async ({
  box,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  await openLesson(desktop);
  const title = 'Übung – 水';
  // The format 8u writes the property as UTF-8, without which the letters outside ASCII would not
  // survive.
  await desktop.command('xprop', '-name', 'Lesson', '-f', '_NET_WM_NAME', '8u', '-set', '_NET_WM_NAME', title);
  const list = () => desktop.command('wmctrl', '-l');
  await expect.poll(list).toContain(title);
  await desktop.command('xdotool', 'search', '--name', '水', 'windowminimize');
  await chooseWindow(page, title);
  await expect.poll(() => distance(box)).toBeLessThan(30);
  // Looked at again after the share has begun, because the client gives the window another name
  // while choosing it. The title must come back with its letters intact.
  await expect.poll(list).toContain(title);
});

test('a window stays all that the display shows when the box starts its share anew', async ({ box, desktop }) => {
  await shareLesson(desktop, box);
  await openLesson(desktop, 'Notes', NOTES);
  // With Notes over everything, a share that fell back to the whole screen would show green, 160
  // away from the lesson's colour.
  await fillScreen(desktop, 'Notes');
  const receivers = () => [...box.room.receivers.values()];
  const [before] = receivers();
  const [device] = box.room.devices.values();
  startStream(box.room, device!, { is_restart: true });
  // The old receiver keeps its last frame, which would pass the colour check at once. So this
  // waits for a different receiver that has a frame of its own.
  await expect.poll(() => receivers()[0] !== before && receivers()[0]?.lastFrame).toBeTruthy();
  // Checked once and not polled, since a poll would forgive a wrong picture that is replaced a
  // moment later.
  expect(distance(box)).toBeLessThan(30);
  // The window has another name while the client chooses it, and then gets its own name back.
  await expect.poll(() => desktop.command('wmctrl', '-l')).toContain('Lesson');
});

test('a window that took the place of the screen is forgotten with its share', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await button(page, 'Share Screen').click();
  await expect(button(page, 'Annotate')).toBeVisible();
  await click(page, 'Home');
  // This share starts while the screen is still being shared, so the window takes over from the
  // screen in the running client.
  await shareWindow(page, desktop);
  await expect.poll(() => distance(box)).toBeLessThan(30);
  await click(page, 'Stop');
  await expect.poll(() => box.room.displays).toEqual([]);

  await openLesson(desktop, 'Notes', NOTES);
  await fillScreen(desktop, 'Notes');
  const [device] = box.room.devices.values();
  const presenter = box.enter({ name: 'Dana', presenter: true });
  // The presenter starts the share from the box, so nobody chooses a window in the client. The
  // screen now shows Notes; a client that still remembered the lesson's window would send a colour
  // 160 away.
  await box.act(presenter, 'display_stream', { id: device?.id, version: 3 });
  await expect.poll(() => distance(box, NOTES)).toBeLessThan(30);
});

test('a window whose share ended while it was drawn on is not shown by the next one', async ({ box, desktop }) => {
  const page = await shareLesson(desktop, box);
  await annotate(page);
  await click(page, 'Stop Presenting');
  await expect.poll(() => box.room.displays).toEqual([]);
  // The click helper dispatches its event without checking that the button is enabled, so a click
  // before this moment would be lost.
  await expect(button(page, 'Present My Screen')).toBeEnabled();
  await click(page, 'Present My Screen');
  await expect.poll(() => box.room.displays[0]?.data.ready).toBe(true);
  await click(page, 'Back');
  await expect(button(page, 'Annotate')).toBeVisible();
  await openLesson(desktop, 'Notes', NOTES);
  // Notes fills the screen for the new share. If the window that was drawn on had been kept, the
  // lesson's colour would arrive instead.
  await fillScreen(desktop, 'Notes');
  await expect.poll(() => distance(box, NOTES)).toBeLessThan(30);
});

test('a pause that gets no answer brings the client back, and its button follows the box', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await button(page, 'Share Screen').click();
  await expect(button(page, 'Annotate')).toBeVisible();
  // Listens before the click, because an event that came earlier would be missed. The box is made
  // to hang first, so that the pause can't be answered.
  const shown = page.waitForEvent('console', (line) => line.text().includes('unminimising'));
  box.hang();
  await click(page, 'Pause');
  await shown;
  await expect(button(page, 'Pause')).toBeEnabled();
  // Asks the desktop part of the client for the state of its window, through the object that it
  // offers to the page.
  const state = () =>
    page.evaluate(async () => {
      const { window } = (globalThis as unknown as { duruHost: DesktopApi }).duruHost;
      return (await window.state()).state;
    });
  await expect.poll(state).toBe('normal');
  await box.wake();
  // The button offered Pause again while the box was silent. Once the box is awake and has handled
  // the pause, it must change to Resume, and the window must not be minimised a second time.
  await expect(button(page, 'Resume')).toBeVisible();
  expect(await state()).toBe('normal');
});

test('a share ends when its window was closed while it was drawn on', async ({ box, desktop }) => {
  const page = await shareLesson(desktop, box);
  await annotate(page);
  // A click that comes before the canvas is ready leaves no mark. Undo becomes available once a
  // mark counts, and the short timeout lets a failed try be repeated soon.
  await expect(async () => {
    await page.locator('canvas').nth(1).click();
    await expect(button(page, 'Whiteboard Undo')).toBeEnabled({ timeout: 1000 });
  }).toPass();
  await click(page, 'Back');
  // The question covers the drawing. The display shows it, because the client's own window is sent.
  await expect.poll(() => distance(box)).toBeGreaterThan(30);
  // The window goes while the question is still open, so after the confirmation there is nothing
  // left to return to, and the share has to end.
  await desktop.command('wmctrl', '-c', 'Lesson');
  await click(page, 'Confirm Option');
  await expect.poll(() => box.room.displays).toEqual([]);
});

/** Waits for the share that runs on a quarter of the room's screen. */
async function runningOn(box: Box, quarter: number) {
  // Two shares can have the same quarter if one of them hibernates, so hibernating ones are
  // skipped. Only the first entry of screens is compared: a share with screens [2] is found as
  // quarter 2.
  const find = () => box.room.displays.find(({ data, screens }) => screens[0] === quarter && !data.hibernating);
  await expect.poll(() => find()?.data.ready).toBe(true);
  return find()!;
}

/** Pauses the share that has just begun, and returns to the room's own screen. */
async function pause(page: Page, box: Box, quarter: number, back = 'Home') {
  // The poll below watches this same object, and so relies on the box changing it in place.
  // Leaving only after it is frozen makes sure that the share is left paused and not running.
  const { data } = await runningOn(box, quarter);
  await expect(button(page, back)).toBeVisible();
  await click(page, 'Pause');
  await expect.poll(() => data.frozen).toBe(true);
  await click(page, back);
}

/** Shares a window to one quarter, and pauses the share. */
async function showAndPause(page: Page, box: Box, title: string, quarter: number) {
  await button(page, 'Share Window').click();
  const dialog = page.getByRole('dialog', { name: 'Share a window' });
  await dialog.getByText(title).click();
  // Here nth counts from 0 but quarters count from 1. Quarter 1 is the button at index 1, so one
  // other button stands before the quarters. The wait in pause confirms the choice through the
  // share's screens.
  await dialog.getByRole('group', { name: 'Share to' }).getByRole('button').nth(quarter).click();
  await dialog.getByRole('button', { name: 'Share Window' }).click();
  await pause(page, box, quarter);
}

async function chooseDisplay(page: Page, name: string) {
  await page.getByRole('combobox', { name: 'Display' }).click();
  await page.getByRole('option', { name }).click();
  // The buttons belong to the last choice for a moment longer.
  await expect(page.getByRole('combobox', { name: 'Display' })).toHaveText(name);
}

/** Resumes the paused share on a quarter, and expects it to show this colour. */
async function resume(page: Page, box: Box, quarter: number, name: string, colour: number[]) {
  await chooseDisplay(page, name);
  await click(page, 'Resume');
  // The picture is looked up by the share's own id, because the middle of the display says nothing
  // certain about a single quarter. It must be right as soon as the share is ready, so it isn't
  // polled.
  const { id } = await runningOn(box, quarter);
  expect(distance(box, colour, box.room.pictures.get(id))).toBeLessThan(30);
}

/** Gives the page two cameras, each with a picture of one colour. */
const plugInCameras = (page: Page) =>
  page.evaluate(() => {
    const media = navigator.mediaDevices;
    const colours: Record<string, string> = { blue: 'rgb(0 0 250)', green: 'rgb(0 250 0)' };
    const cameras = Object.keys(colours).map((id) => ({ deviceId: id, groupId: id, kind: 'videoinput', label: id }));
    media.enumerateDevices = () => Promise.resolve(cameras as MediaDeviceInfo[]);
    media.getUserMedia = ({ video } = {}) => {
      // The stub heeds only an exact device id: { exact: 'green' } gives the green picture, and a
      // request without an id gives the blue one.
      const { exact = 'blue' } = ((video as MediaTrackConstraints).deviceId ?? {}) as { exact?: string };
      const canvas = Object.assign(document.createElement('canvas'), { height: 480, width: 640 });
      // A canvas stream yields a new frame only when the canvas is painted, so the same colour is
      // painted again every 100 ms.
      setInterval(() => {
        const context = canvas.getContext('2d')!;
        context.fillStyle = colours[exact]!;
        context.fillRect(0, 0, 640, 480);
      }, 100);
      return Promise.resolve(canvas.captureStream(10));
    };
    // Tells a page that already knows its cameras to ask for the list again.
    media.dispatchEvent(new Event('devicechange'));
  });

test('a paused window goes on with its own picture after another window was shared', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await openLesson(desktop);
  await openLesson(desktop, 'Notes', NOTES);
  await showAndPause(page, box, 'Lesson', 1);
  await showAndPause(page, box, 'Notes', 2);
  // Notes is now both the window shared last and all that the screen shows. If Lesson resumed with
  // either of them, its colour would be 160 off.
  await fillScreen(desktop, 'Notes');
  await resume(page, box, 1, 'Top Left', LESSON);
});

/**
 * The sixth field of a line is the height: "0x1 0 10 20 1600 900 host Title" splits at the spaces,
 * and index 5 is 900. Without such a window the result is NaN, which is neither below nor above a
 * limit, so both kinds of poll keep waiting.
 */
const heightOf = async (desktop: Desktop, title: string) => {
  const windows = (await desktop.command('wmctrl', '-lG')).split('\n');
  return Number(windows.find((line) => line.endsWith(title))?.split(/ +/)[5]);
};

/** The browser's dialog chooses a window with this title by itself, as soon as there is one. */
const chooseNewWindow = (desktop: Desktop) => openLesson(desktop, MARK);

test('a paused window that was closed ends its share with a word', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await openLesson(desktop);
  await openLesson(desktop, 'Notes', NOTES);
  await showAndPause(page, box, 'Lesson', 1);
  await showAndPause(page, box, 'Notes', 2);
  await desktop.command('wmctrl', '-c', 'Lesson');
  await expect.poll(() => desktop.command('wmctrl', '-l')).not.toContain('Lesson');
  await chooseDisplay(page, 'Top Left');
  await click(page, 'Resume');
  await expect(page.getByText('Sorry, something went wrong while sharing your screen.')).toBeVisible();
  // Only the share of the closed window ends. The one on quarter 2 stays, although it is paused as
  // well.
  await expect.poll(() => box.room.displays.map(({ screens }) => screens)).toEqual([[2]]);
});

test('the toolbar makes room for the dialog in which the user chooses a screen', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await openLesson(desktop);
  await showAndPause(page, box, 'Lesson', 2);
  await click(page, 'Toolbar');
  await expect.poll(() => heightOf(desktop, 'Duru')).toBeLessThan(100);
  const own = { id: '1', left: 0, top: 0, width: 1600, height: 900, primary: true, scale: 1 };
  // The second screen begins at 1600, where the first one ends, so that there is a choice between
  // screens.
  await desktop.plugIn(own, { ...own, id: '2', left: 1600, primary: false });
  const [device] = box.room.devices.values();
  const presenter = box.enter({ name: 'Dana', presenter: true });
  // A paused share is frozen but not hibernating, so runningOn still finds it. The presenter then
  // puts it into hibernation and asks for a new share on quarter 1.
  const { id: paused } = await runningOn(box, 2);
  await box.act(presenter, 'stream_hibernate', { display_id: paused });
  await box.act(presenter, 'display_stream', { id: device?.id, screens: [1], stream: 'webrtc', version: 3 });
  await expect.poll(() => heightOf(desktop, 'Duru')).toBeGreaterThan(500);
  // The growing window shows that the dialog is open. This new window lets it choose, and only
  // when the share runs may the toolbar shrink again.
  await chooseNewWindow(desktop);
  await runningOn(box, 1);
  await expect.poll(() => heightOf(desktop, 'Duru')).toBeLessThan(100);
});

test('a paused window and a paused camera go on as they were', async ({ box, desktop }) => {
  const page = await desktop.start();
  await enterRoom(page);
  await plugInCameras(page);
  await openLesson(desktop);
  await showAndPause(page, box, 'Lesson', 1);
  await openLesson(desktop, 'Notes', NOTES);
  // With Notes across the screen, a resumed share that sent the desktop would show neither the
  // lesson's colour nor the camera's.
  await fillScreen(desktop, 'Notes');
  await click(page, 'Share Camera');
  await click(page, 'Top Right');
  await pause(page, box, 2, 'Back');
  await resume(page, box, 1, 'Top Left', LESSON);
  await pause(page, box, 1);
  // The stub gives green only when asked for that camera by its id, so this also shows that the
  // client asked for the same camera again.
  await resume(page, box, 2, 'Top Right', GREEN);
});

/** Notes from now on whether any frame at the display has this colour in a corner, where only the desktop can be. */
function watchFrames(box: Box, colour: number[]) {
  // Watches the receiver that is first at the time of the call, which must already exist.
  // Replacing its property with a getter and a setter means that every frame it gets is looked at
  // on arrival, whereas a poll could miss one between two looks.
  const [receiver] = box.room.receivers.values();
  let frame = receiver!.lastFrame;
  let isSeen = false;
  Object.defineProperty(receiver, 'lastFrame', {
    get: () => frame,
    set(next: Frame) {
      frame = next;
      const corner = colourOf(next, { height: 0.03, left: 0.96, top: 0.96, width: 0.03 });
      // Once true, this stays true. All three parts must be within 60: a corner of [230, 20, 240]
      // counts as [250, 0, 250], while black fails at the first part.
      isSeen ||= colour.every((value, index) => Math.abs(value - corner[index]!) < 60);
    },
  });
  return () => isSeen;
}

test('who draws on a camera’s picture shows Duru’s window and never the desktop, whichever way they leave', async ({
  box,
  desktop,
}) => {
  const desktopColour = [250, 0, 250];
  const page = await desktop.start();
  // The same colour as desktopColour in hexadecimal: 250 is fa. The two must change together, or
  // the watcher looks for a colour that never appears.
  await desktop.command('xsetroot', '-solid', '#fa00fa');
  await enterRoom(page);
  await plugInCameras(page);
  // The first camera of a day takes its time.
  await page.evaluate(() => {
    // Wraps the function that plugInCameras has put in place, so it must run after it. The delay
    // of 1.5 seconds stretches the time between drawing and the camera's return, in which a wrong
    // picture could show.
    const media = navigator.mediaDevices;
    const open = media.getUserMedia.bind(media);
    media.getUserMedia = async (wishes) => {
      await new Promise((resolve) => setTimeout(resolve, 1500));
      return open(wishes);
    };
  });
  await click(page, 'Share Camera');
  await expect.poll(() => distance(box, GREEN)).toBeLessThan(30);
  const showsDesktop = watchFrames(box, desktopColour);
  const source = () => box.room.displays[0]?.data.source;
  /** The camera's picture fills the display. The whiteboard shows it with black beside it. */
  const showsCamera = () => {
    // Looks at a strip from 1 to 4 percent of the width, at half height. The camera's green gives
    // about 250 there, and the black beside the whiteboard's picture about 0, as does a missing
    // frame.
    const frame = [...box.room.receivers.values()][0]?.lastFrame;
    const [, green = 0] = frame ? colourOf(frame, { height: 0.1, left: 0.01, top: 0.45, width: 0.03 }) : [];
    return green > 200;
  };

  const draw = async () => {
    await page.waitForURL(/camera-preview$/);
    await annotate(page);
    // Together these checks say that the client's own window is sent: the box calls the source a
    // screen, the edge is no longer green, and the middle still is.
    await expect.poll(source).toBe('screen');
    await expect.poll(showsCamera).toBe(false);
    await expect.poll(() => distance(box, GREEN)).toBeLessThan(60);
  };
  // The request for control leads away from the camera's page, on which draw begins, so it has to
  // be the last way in the list.
  const ways = [
    () => click(page, 'Back'),
    () => page.evaluate(() => history.back()),
    async () => {
      await box.act(box.enter({ name: 'Cora', presenter: false }), 'control_request');
      await click(page, 'Review');
      await page.waitForURL(/give-control/);
    },
  ];
  for (const leave of ways) {
    await draw();
    await leave();
    await expect.poll(source).toBe('camera');
    await expect.poll(showsCamera).toBe(true);
  }
  expect(showsDesktop()).toBe(false);

  await click(page, 'Home');
  await click(page, 'Share Camera');
  await draw();
  // From here on the green camera is gone: it is missing from the list, and asking for it fails as
  // it does in a browser when no device has the wanted id. Leaving the drawing can't bring the
  // camera back, so the share must end.
  await page.evaluate(() => {
    const media = navigator.mediaDevices;
    const open = media.getUserMedia.bind(media);
    media.enumerateDevices = () =>
      Promise.resolve([{ deviceId: 'blue', groupId: '', kind: 'videoinput', label: 'blue' } as MediaDeviceInfo]);
    media.getUserMedia = (wishes) => {
      const { exact } = (wishes?.video as MediaTrackConstraints).deviceId as { exact: string };
      return exact === 'green' ? Promise.reject(new DOMException('gone', 'OverconstrainedError')) : open(wishes);
    };
    media.dispatchEvent(new Event('devicechange'));
  });
  await click(page, 'Back');
  await expect.poll(() => box.room.displays).toEqual([]);
  expect(showsDesktop()).toBe(false);
});

test('a student who shares sees the question whether a presenter may look', async ({ box, desktop }) => {
  box.room.set({ access_mode: 'open' });
  const page = await desktop.start();
  await enterRoom(page, BEN);
  await button(page, 'Share Screen').click();
  await expect(button(page, 'Hide')).toBeVisible();
  const [device] = box.room.devices.values();
  const presenter = box.enter({ name: 'Dana', presenter: true });
  await box.act(presenter, 'display_stream', { hidden: true, id: device?.id, version: 3 });
  // The ratio of 1 asks for the whole text inside the window. Mere visibility would also be
  // granted to a question that lies outside a small window's edges.
  await expect(page.getByText('A presenter wants to view your screen.')).toBeInViewport({ ratio: 1 });
  await expect(button(page, 'Cancel Option')).toBeInViewport({ ratio: 1 });
});

test('a long film goes from the disk to the box, never as a whole to the page; a locked document opens, too', async ({
  box,
  desktop,
}) => {
  const size = 300_000_000;
  const film = join(desktop.folder, 'long.webm');
  await makeLongFilm(film, size);
  const page = await desktop.start();
  const session = await page.context().newCDPSession(page);
  // Counts the bytes that the page's network receives. It starts before the room is entered, so
  // that nothing loaded for the film is missed.
  let received = 0;
  session.on('Network.dataReceived', ({ dataLength }) => (received += dataLength));
  await session.send('Network.enable');
  await enterRoom(page);
  await openContent(page);

  const browse = async (path: string) => {
    const chooser = page.waitForEvent('filechooser');
    await button(page, 'Browse Files').last().click();
    // Puts the page's file input at the start of the body, where the selector finds it. On the
    // second call, the newer input comes before the older one.
    await (await chooser).element().evaluate((input) => document.body.prepend(input));
    await chooseFile(page, 'body > input', path);
  };
  await browse(film);
  const { buffer, name } = await pdf(1, 'exam.pdf', { isLocked: true });
  await writeFile(join(desktop.folder, name), buffer);
  await button(page, 'Add Content Links').click();
  await browse(join(desktop.folder, name));
  await expect(titles(page)).toHaveText(['long.webm', 'exam.pdf (1)']);
  // Removes the document, which was added last, so that the queue plays only the film.
  await button(page, 'Remove').last().click();
  await button(page, 'Play Queue From Start').click();
  await expect.poll(() => box.room.displays[0]?.data).toMatchObject({ local_video_type: 'tcp', ready: true });

  // Takes the player that was added last. Without one, the defaults still form an address, and the
  // check of the status fails instead of the destructuring.
  const [display = '', player] = [...playersOf(box.room)].at(-1) ?? [];
  const { body, status } = await fetch(`${box.url}/content/${display}/${player?.current.id}`);
  expect(status).toBe(200);
  let fetched = 0;
  // Adds up the lengths of the parts as they come, so the 300 million bytes are never held in
  // memory together.
  for await (const part of body ?? []) fetched += part.length;
  expect(fetched).toBe(size);
  // The page's preview loads some seconds ahead. In such a short film, that can be more than half of the bytes.
  expect(received).toBeLessThan(size);
});
