/*
 * Plays the box's side of a countdown and checks the timer's state and the requests that the
 * client sends. The first test hands updates straight to the timer service, two more go through
 * the link from enterRoom, and the last two render the controls. Updates build on each other
 * within a test, so their order matters. They count in milliseconds, while currentTimeRemaining
 * counts in seconds.
 */
import { click, fillIn, render, settled, waitUntil } from '@ember/test-helpers';
import { setupRenderingTest } from 'ember-qunit';
import { module, test } from 'qunit';
import ShareScreenTimer from 'duru/components/sharing/share-screen-timer/index.gts';
import type TimerService from 'duru/services/timer/index.ts';
import { enterRoom } from '../../room.ts';

module('The timer beside a share', function (hooks) {
  setupRenderingTest(hooks);

  test('the timer shows what the box keeps', function (assert) {
    const timer = this.owner.lookup('service:timer') as TimerService;
    const update = {
      duration: 300_000,
      ownerSessionId: null,
      position: 'top_left',
      remainingTime: 247_900,
      visible: true,
    };
    timer.showTimer = true;
    timer.handleTimerUpdate({ ...update, phase: 'start' } as never);
    // Fractions are dropped, not rounded: 247.9 seconds show as 4 minutes and 7 seconds, and the
    // button keeps only the 4 minutes.
    assert.deepEqual([timer.formattedTime, timer.formattedTimeButtonText, timer.phase], ['04:07', '4m', 'start']);
    timer.handleTimerUpdate({ ...update, phase: 'pause', remainingTime: 5900 } as never);
    // With 5.9 of 300 seconds left, about 98 percent has passed. The button changes to seconds,
    // and the pause is reported as pause_low.
    assert.deepEqual(
      [timer.formattedTimeButtonText, timer.phase, Math.round(timer.timerProgress)],
      ['5s', 'pause_low', 98],
    );
    const ownerSessionId = timer.currentUser.sessionId;
    timer.handleTimerUpdate({ ...update, ownerSessionId, phase: 'start' } as never);
    // This end carries no owner, so whether the alert sounds depends on the owner that the start
    // before it named: this device here, somebody else further down.
    timer.handleTimerUpdate({ ...update, phase: 'end', remainingTime: 0 } as never);
    assert.true(timer.timerCompleted);
    assert.strictEqual(timer.timerAudio?.src, new URL('/audio/timer-alert.mp3', location.href).href, 'on any screen');
    timer.handleTimerUpdate({ ...update, phase: 'prestart' } as never);
    assert.false(timer.showTimer);
    timer.handleTimerUpdate({ ...update, ownerSessionId: 'somebody', phase: 'start' } as never);
    timer.handleTimerUpdate({ ...update, phase: 'end', remainingTime: 0 } as never);
    assert.strictEqual(timer.timerAudio, null, 'a colleague’s countdown sounds at the colleague’s');
    timer.handleTimerUpdate({ ...update, phase: 'prestart' } as never);

    timer.handleTimerUpdate({ ...update, phase: 'start' } as never);
    timer.showStopSharingModal = true;
    timer.handleTimerUpdate({ ...update, phase: 'prestart' } as never);
    assert.false(timer.showStopSharingModal, 'a late yes would take off what others show by now');

    timer.showTimer = true;
    timer.handleTimerUpdate({ ...update, ownerSessionId: 'somebody', phase: 'start' } as never);
    assert.deepEqual([timer.showTimer, timer.isTimerDisabled], [false, true]);
  });

  test('a countdown whose device has left the room can be stopped by any presenter', async function (assert) {
    const { box, socket } = enterRoom(this.owner, { isPresenter: true });
    const { timer } = socket;
    const { connectedDevices } = timer;
    await settled();
    const update = { duration: 9000, ownerSessionId: 'dana', phase: 'start', position: timer.position, visible: true };
    box.push({ timer: { ...update, remainingTime: 9000 } });
    assert.true(timer.isTimerDisabled, 'the box has not listed its devices');
    // Awaited only after the answer, which copies the id of a get_list request that must already
    // be in the link.
    const listed = connectedDevices.loadDevices();
    box.answer('get_list', { list: [{ id: 'dana', name: 'Dana', presenter: true }], success: true });
    await listed;
    assert.true(timer.isTimerDisabled);
    box.say('device_left', { id: 'dana' });
    assert.false(timer.isTimerDisabled);
    // The owner's leaving unlocks the timer but doesn't halt it: the time still falls below the 9
    // seconds that were pushed.
    await waitUntil(() => timer.currentTimeRemaining < 9);
    socket.disconnect();
  });

  test('the timer runs as long as the box says so, and stays behind in its room', async function (assert) {
    const { box, socket } = enterRoom(this.owner);
    const { timer } = socket;
    await settled();
    const ownerSessionId = socket.currentUser.sessionId;
    const say = (phase: string) => {
      box.push({ timer: { duration: 9000, ownerSessionId, phase, position: timer.position, remainingTime: 9000 } });
    };
    // Each push sets 9 seconds again, so a lower value after 300 ms proves that the countdown
    // runs; after a pause it stays at 9.
    const ticked = () => new Promise((resolve) => setTimeout(() => resolve(timer.currentTimeRemaining < 9), 300));
    const start = timer.startTimer();
    say('start');
    box.answer('timer_start', { success: true });
    await start;
    assert.true(await ticked());
    say('pause');
    assert.false(await ticked());
    timer.showStopSharingModal = true;
    socket.clearState();
    assert.true(timer.timing, 'a lost link doesn’t stop it');
    socket.disconnect();
    assert.false(timer.timing);
    assert.false(timer.showStopSharingModal, 'a yes in the next room would stop what is shown there');

    // This end names this device as the owner, but it follows a disconnect with no new start, so
    // it must stay silent.
    timer.handleTimerUpdate({ duration: 9000, ownerSessionId, phase: 'end', remainingTime: 0 } as never);
    assert.strictEqual(timer.timerAudio, null, 'whoever comes back later isn’t startled by a past countdown');
    socket.disconnect();
    assert.false(timer.timerCompleted, 'the next room could start none');
  });

  test('each quick press counts, also while the box has not answered', async function (assert) {
    const { box } = enterRoom(this.owner);
    await render(ShareScreenTimer);
    // The link doesn't agree by itself here, so no press gets a reply. A control that waited for
    // one would send fewer than three requests of 60 seconds.
    for (let count = 0; count < 3; count += 1) await click('[aria-label="increment"]');
    assert.deepEqual(
      box.requests('timer_adjust').map(({ adjust_ms }) => adjust_ms),
      [60_000, 60_000, 60_000],
    );
  });

  test('minutes and seconds go to the box together', async function (assert) {
    const { box } = enterRoom(this.owner);
    box.agrees = true;
    await render(ShareScreenTimer);
    await fillIn('[name="minutes"]', '2');
    await fillIn('[name="seconds"]', '30');
    // The focus is still in the seconds field, and the blur ends the input. The last request must
    // then hold both fields: 2 minutes and 30 seconds are 150 000 ms.
    (document.activeElement as HTMLElement).blur();
    await settled();
    assert.strictEqual(box.requests('timer_reset').at(-1)?.duration_ms, 150_000);
  });
});
