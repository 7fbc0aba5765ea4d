import type { TextKey } from '../../../lib/texts.ts';
import type { Activity } from '../../busy/index.ts';
import type PlatformService from '../index.ts';

/** The activities that a reload would end. The texts name them in the notice. */
const ENDING = new Map<Activity, TextKey>([
  ['announcement', 'service_platform.reload_ends_announcement'],
  ['share', 'service_platform.reload_ends_share'],
  ['film', 'service_platform.reload_ends_film'],
  ['clock', 'service_platform.reload_ends_clock'],
  ['setup', 'service_platform.reload_ends_setup'],
  ['drawing', 'service_platform.reload_ends_drawing'],
]);

/** Returns the names of all that a reload would end now. */
function endedByReload({ busy }: PlatformService): TextKey[] {
  const { emergency, running, socket } = busy;
  // Without a link to the room, `busy` always counts films as running. But a user who can't connect may need the
  // reload, so only a film that is known to run keeps them from it.
  const isOn = (activity: Activity) => (activity === 'film' ? socket.isOwnFilmOn : running.includes(activity));
  const names = [...ENDING].flatMap(([activity, name]) => (isOn(activity) ? [name] : []));
  return emergency.isDelivering ? ['service_platform.reload_ends_alert', ...names] : names;
}

/**
 * Keeps F5 and Control-R from reloading the page while a reload would end something, and tells the user why. Teachers
 * press F5 by accident, because it also starts slide shows. Control-Shift-R always reloads.
 */
export function guardReloadKey(platform: PlatformService) {
  const guard = (event: KeyboardEvent) => {
    const { ctrlKey, key, metaKey, repeat, shiftKey } = event;
    const isReload = key === 'F5' || (key.toLowerCase() === 'r' && (ctrlKey || metaKey) && !shiftKey);
    const names = isReload ? endedByReload(platform) : [];
    if (names.length === 0) return;
    event.preventDefault();
    if (repeat) return;
    const { intl, notifications } = platform;
    const losses = intl.formatList(names.map((name) => intl.t(name)));
    notifications.show('information', intl.t('service_platform.reload_ends_notification_icu', { losses }));
  };
  document.addEventListener('keydown', guard, { capture: true, signal: platform.signal });
}
