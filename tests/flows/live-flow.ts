/*
 * Follows live pictures from a shared screen to the box and on to a student's browser, and breaks
 * links on the way. A canvas of one known colour stands for the teacher's screen, so a test can
 * tell by colour whether the right picture has arrived. The tests change the state of the backend
 * and the box directly, then wait until the page shows the effect. The screen must be replaced
 * before a room is entered, and a session must be ended before the links drop, because the new
 * connection is what reveals it.
 */
import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { colourOf } from '../../peers/box/index.ts';
import { livestreamOf } from '../../peers/box/subjects/classroom-stream.ts';
import { freeze } from '../../peers/box/subjects/streams/streams.ts';
import {
  AMIRA,
  anotherPage,
  BEN,
  dropLink,
  enterRoom,
  expect,
  logInAsGuest,
  logOut,
  openRoom,
  ROOM,
  shareButton,
  test,
} from './client.ts';

/** Replaces the browser's picker with a captured screen of one colour. */
const pickScreen = (page: Page, colour: string) =>
  page.addInitScript((fill) => {
    // This runs in the page before its own scripts, so the client finds the replaced function from
    // the start. It takes effect with the next load only.
    const canvas = Object.assign(document.createElement('canvas'), { height: 480, width: 852 });
    navigator.mediaDevices.getDisplayMedia = () => {
      // A captured canvas delivers a new frame only when something is painted. Painting the same
      // colour about 30 times a second keeps the stream running.
      setInterval(() => {
        const context = canvas.getContext('2d');
        if (context) Object.assign(context, { fillStyle: fill }).fillRect(0, 0, canvas.width, canvas.height);
      }, 33);
      return Promise.resolve(canvas.captureStream(30));
    };
  }, colour);

/**
 * Compares each wanted channel and tolerates a difference below 40, since video coding shifts
 * colours. For [200, 40, 90], a picture of [190, 50, 100] differs by 10 at most and passes. A
 * missing picture, [], counts as zeros and differs by 200, so it fails.
 */
const near = (colour: readonly number[], wanted: number[]) =>
  Math.max(...wanted.map((value, index) => Math.abs(value - (colour[index] ?? 0)))) < 40;

/** The colour of the picture that a student sees. */
const seenBy = (page: Page) =>
  page.evaluate(() => {
    const video = [...document.querySelectorAll('video')].find(({ srcObject }) => srcObject);
    // A video without a current frame, or one that is hidden, counts as no picture, because the
    // student wouldn't see it.
    if (!video || video.readyState < 2 || getComputedStyle(video).visibility === 'hidden') return [];
    const context = Object.assign(document.createElement('canvas'), { height: 1, width: 1 }).getContext('2d');
    // Drawing the whole picture onto a single pixel leaves one colour to compare. The fourth
    // value, the opacity, is ignored by near.
    context?.drawImage(video, 0, 0, 1, 1);
    return [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
  });

test('a room behind the relay is entered, shared to and entered again after a lost link', async ({
  page,
  backend,
  box,
}) => {
  await backend.change('rooms', ROOM.id, { containerised: true });
  box.door.asksForSignature = true;
  const asked: string[] = [];
  // Listening starts before the room is entered, so the first attempts to connect are recorded
  // too.
  page.on('request', (request) => asked.push(request.url()));
  await pickScreen(page, 'rgb(200, 40, 90)');
  await enterRoom(page);
  await shareButton(page).click();
  const colour = () => {
    const frame = [...box.room.receivers.values()][0]?.lastFrame;
    return frame ? colourOf(frame) : [];
  };
  await expect.poll(() => near(colour(), [200, 40, 90])).toBe(true);
  await expect(page.getByText('You are sharing', { exact: true })).toBeVisible();

  // The link is lost while the screen is shared. Stopping must then work over the new link, which
  // the box confirms by having no displays left.
  await dropLink(box);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect(shareButton(page)).toBeEnabled();
  expect(box.room.displays).toEqual([]);
  expect(asked.some((url) => url.includes('/relay/v1'))).toBe(true);
  // The relay was used, and not a single request went to the box's own socket address, not even
  // after the lost link.
  expect(asked.filter((url) => url.startsWith(`${box.url}/socket.io`))).toEqual([]);

  const [device] = box.room.devices.values();
  let hasArrived = false;
  // The callback runs only when the client acknowledges the message. So the new link is shown to
  // carry messages to the client and answers back.
  device?.socket.emit('state', { message: {} }, () => (hasArrived = true));
  await expect.poll(() => hasArrived).toBe(true);

  await logOut(page);
  await page.getByRole('button', { name: 'Log In As Guest' }).click();
  await logInAsGuest(page, 'GUEST1', 'Ms. Okafor');
  await openRoom(page);
  await expect(shareButton(page)).toBeVisible();
});

/** The relay doesn't accept the user’s token any more. */
function endSession(backend: Backend, email: string) {
  // Only the backend's side changes. The client keeps the old token and notices nothing as long as
  // its link holds.
  const account = backend.state.data.accounts.find(({ user }) => user.email === email);
  if (account) account.user.auth_token = 'another';
}

test('a session that expires in a room behind the relay ends with a word', async ({ page, backend, box }) => {
  await backend.change('rooms', ROOM.id, { containerised: true });
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  endSession(backend, AMIRA);
  // The drop forces the client to connect again, now with a token that is no longer accepted.
  box.dropLinks();
  await expect(page.getByText('Sorry, your session has expired. Please log in again.')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Harbourview School' })).toBeVisible();
});

test('a room behind a relay that doesn’t lead there says so', async ({ page, backend, box }) => {
  await backend.change('rooms', ROOM.id, { containerised: true });
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  endSession(backend, AMIRA);
  // Unlike in the test above, the client can't find out whether the session has ended, since this
  // request is turned away as one too many. It has to report the connection instead of logging the
  // user out.
  backend.faults.set({ path: 'GET users/me', status: 429 });
  box.dropLinks();
  await expect(page.getByRole('heading', { name: 'Unable to connect to Chemistry Lab' })).toBeVisible();
});

test('a student watches the lesson on the own device', async ({ page, box, browser, baseURL }) => {
  const student = await anotherPage(browser, baseURL);
  const overlay = student.getByLabel('Classroom Stream Overlay');
  const button = student.getByRole('button', { name: 'Classroom Stream' });
  // Only the teacher's page has the green screen, so this colour can reach the student only
  // through the stream.
  const seesLesson = () => expect.poll(async () => near(await seenBy(student), [30, 160, 60])).toBe(true);
  const viewers = page.locator('[class*=viewers]');
  await pickScreen(page, 'rgb(30, 160, 60)');
  await Promise.all([enterRoom(page), enterRoom(student, BEN)]);

  // Students can't watch before the teacher allows it.
  await expect(button).toBeDisabled();
  await page.getByRole('switch', { name: 'Stream to all students' }).click();
  await button.click();
  await expect(overlay).toHaveText('Waiting for stream to start...');
  await shareButton(page).click();
  await seesLesson();
  await expect(overlay).toHaveCount(0);
  await expect(viewers).toHaveText('1');
  // After the reload, the lesson has to come back without another press of the button.
  await student.reload();
  await seesLesson();

  // A student who joins during a pause waits for its end.
  await student.getByRole('button', { name: 'Back' }).last().click();
  await expect(viewers).toHaveCount(0);
  const [display] = box.room.displays;
  // The pause is set at the box while nobody watches, so the student meets it on joining.
  if (display) freeze(box.room, display, true);
  await button.click();
  await expect(overlay).toHaveText('Waiting for stream to resume...');
  if (display) freeze(box.room, display, false);
  await seesLesson();

  // After a lost link, the student joins again from the room's screen.
  box.dropLinks();
  await button.click();
  await seesLesson();

  // Switching the stream off has to end it for those who are watching and also disable the way
  // back in.
  await page.getByRole('switch', { name: 'Stream to all students' }).click();
  await expect(button).toBeDisabled();
  await expect(viewers).toHaveCount(0);

  // If the stream is full, the client tells the student.
  livestreamOf(box.room).capacity = 0;
  await page.getByRole('switch', { name: 'Stream to all students' }).click();
  await button.click();
  await expect(student.getByText('Sorry, this session has reached its maximum capacity.')).toBeVisible();
});
