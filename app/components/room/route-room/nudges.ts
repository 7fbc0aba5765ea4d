import { action } from '@ember/object';
import { tracked } from '@glimmer/tracking';
import { startOfToday } from 'date-fns/startOfToday';
import type { NudgeRecord } from '../nudge/index.gts';
import type RouteRoom from './index.ts';

/** Gets the tip that a presenter may see after entering a room. If this fails, the user isn't told. */
export default class Nudges {
  @tracked nudge: NudgeRecord | null = null;

  constructor(private readonly screen: RouteRoom) {
    void this.getNudge().catch((error: unknown) => screen.logger.debug('no nudge', { error }));
  }

  private get isWanted() {
    const { currentUser, platform, showOnboarding, storage } = this.screen;
    if (showOnboarding || platform.isMobile || !currentUser.isPresenter || currentUser.isGuest) return false;
    return (storage.read('deferred_nudge_at') ?? 0) <= startOfToday().getTime();
  }

  private async getNudge() {
    const { cloud, currentUser, storage } = this.screen;
    if (!this.isWanted) return;
    const nudge = await cloud.getNudge(storage.showHiddenNudges);
    if (!nudge?.url) return;
    const { id, text, title, url } = nudge;
    if (currentUser.nudgeGif?.id !== id) {
      const response = await fetch(url);
      if (!response.ok) throw new Error(`the picture of the nudge failed with ${response.status}`);
      const gif = URL.createObjectURL(await response.blob());
      if (currentUser.nudgeGif) URL.revokeObjectURL(currentUser.nudgeGif.gif);
      currentUser.nudgeGif = { gif, id };
    }
    if (!this.screen.isDestroying) this.nudge = { gif: currentUser.nudgeGif.gif, id, text, title };
  }

  @action
  nudgeCompleted(reason: string) {
    const { nudge } = this;
    if (!nudge) return;
    const { cloud, logger } = this.screen;
    void cloud.sendEvent('nudge_complete', { nudge_id: nudge.id, reason });
    cloud.updateNudgeCompleted(nudge.id).catch((error: unknown) => logger.debug('nudge not completed', { error }));
    this.nudge = null;
  }

  @action
  nudgeDeferred(reason: string) {
    const { nudge } = this;
    if (!nudge) return;
    void this.screen.storage.write('deferred_nudge_at', Date.now());
    void this.screen.cloud.sendEvent('nudge_deferred', { nudge_id: nudge.id, reason });
    this.nudge = null;
  }
}
