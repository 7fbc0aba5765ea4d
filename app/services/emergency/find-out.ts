import { inTime } from '../../lib/util/inTime.ts';
import { sleep } from '../../lib/util/sleep.ts';
import { raisedEmergencyP, type RaisedEmergency } from '../cloud/operations/alerts.ts';
import type { ListedToast } from '../notifications/toasts.ts';
import type EmergencyService from './index.ts';
import { LATE_MS } from './unanswered.ts';

/** The search for the outcome of a request ends after this time, because the user waits for the result. */
const TIMEOUT_MS = 5000;
const PAUSE_MS = 1000;
const LATE_PAUSE_MS = 5000;

interface Question {
  /** Asks for the list of emergencies. Resolves with false when the list didn't come. */
  ask: () => Promise<boolean>;
  /** Whether the list of emergencies shows that the backend has raised or ended the emergency. */
  isDone: () => boolean;
  /** Is true when the backend may still be working on the request, so that the list may not show the result yet. */
  mayComeLate: boolean;
}

/**
 * After a failed request, finds out from the list of emergencies whether the backend has carried it out after all. While
 * the backend may still be working on it, nobody can say that it won't.
 */
export async function findOut({ ask, isDone, mayComeLate }: Question) {
  const end = performance.now() + TIMEOUT_MS;
  const left = () => Math.max(0, end - performance.now());
  while (left() > 0) {
    const hasCome = await inTime(ask(), left()).catch(() => false);
    if (hasCome && isDone()) return 'done';
    if (hasCome && !mayComeLate) return 'not done';
    await sleep(Math.min(PAUSE_MS, left()));
  }
  return 'unknown';
}

/**
 * Reads an emergency from the backend's list. This replaces the answer to the request that raised or ended the
 * emergency, when that answer was lost.
 */
export function readListed({ emergencies, session }: EmergencyService, id?: string): RaisedEmergency | null {
  const listed = emergencies.find((one) => one.id === id);
  const result = raisedEmergencyP(session.read('cache')?.emergencies?.find((raw) => String(raw.id) === id));
  return listed && result.success ? { ...result.value, is_display_alert: listed.is_display_alert } : null;
}

/**
 * Looks out for an emergency that the backend raises or ends after the user was told that the outcome isn't known. Only
 * this client can tell the displays then. `find` returns the emergency as soon as the list shows the outcome.
 */
export async function lookOut(
  service: EmergencyService,
  notice: ListedToast | undefined,
  isCancelled: boolean,
  find: () => RaisedEmergency | null,
) {
  const { currentUser, notifications } = service;
  const isSameParty = currentUser.watchParty();
  const end = performance.now() + LATE_MS;
  while (performance.now() < end) {
    await sleep(LATE_PAUSE_MS);
    const hasCome = await service.refreshEmergencies({ isRepeated: true });
    if (service.isDestroying || !isSameParty()) return;
    const emergency = hasCome && find();
    if (!emergency) continue;
    if (notice) notifications.toasts.close(notice);
    return service.floodEmergency(emergency, isCancelled);
  }
}
