import { registerDestructor } from '@ember/destroyable';
import { action } from '@ember/object';
import { cancel, later, type Timer } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import config from '../../../config/index.ts';
import { fetchWithTimeout } from '../../../lib/util/fetchWithTimeout.ts';
import type RouteRoom from './index.ts';

const ROOM_INDEX = 'home.rooms.room.index';
const ASK_AFTER_MS = 5000;
const SITE_TIMEOUT_MS = 10_000;
const PAGE_TIMEOUT_MS = 10_000;
/** The survey's panel needs this time to slide out of the window. */
const CLOSING_MS = 500;

/** Shows presenters a survey now and then, soon after a longer share has ended. */
export default class Survey {
  @tracked asknicelyModalState: 'closed' | 'open' | 'closing' = 'closed';
  @tracked asknicelyUrl = '';

  /** Is true once the survey's page has reported that it is loaded. */
  keepSurveyListener = false;
  /** The user gets at most one survey while in the room. A survey whose page never loaded counts, too. */
  surveyListenerRemoved = false;

  asknicelyModalTimer: Timer | null = null;
  #pageTimer?: Timer;
  #closing?: Timer;
  #frame: HTMLIFrameElement | null = null;

  constructor(private readonly screen: RouteRoom) {
    const { router } = screen;
    window.addEventListener('message', this.handleAsknicelySurveyMessages);
    router.on('routeDidChange', this.handleAsknicelyOnTransition);
    registerDestructor(screen, () => {
      window.removeEventListener('message', this.handleAsknicelySurveyMessages);
      router.off('routeDidChange', this.handleAsknicelyOnTransition);
      [this.asknicelyModalTimer ?? undefined, this.#pageTimer, this.#closing].forEach(cancel);
    });
  }

  /** Is called when a share has ended. `streamStartTime` is the time when that share began. */
  shareEnded(streamStartTime: number | null) {
    const { asknicelyMinShareSeconds, enableAsknicely, isPresenter } = this.screen.currentUser;
    if (!isPresenter || !enableAsknicely || this.surveyListenerRemoved || streamStartTime === null) return;
    const seconds = (performance.now() - streamStartTime) / 1000;
    if (seconds > asknicelyMinShareSeconds) this.attemptToShowAsknicelySurvey();
  }

  private attemptToShowAsknicelySurvey() {
    cancel(this.asknicelyModalTimer ?? undefined);
    this.asknicelyModalTimer = later(() => void this.ask(), ASK_AFTER_MS);
  }

  private async ask() {
    const { cloud, logger, router } = this.screen;
    this.asknicelyModalTimer = null;
    logger.info('attempting to show asknicely survey');
    try {
      // Some networks block the survey's site. In that case don't ask the backend for a survey.
      await fetchWithTimeout(config.surveySite, { mode: 'no-cors' }, SITE_TIMEOUT_MS);
      const survey = await cloud.getAsknicelySurveyUrl();
      if (!survey?.url) logger.info('backend indicated that asknicely survey should not be shown');
      else if (!this.screen.isDestroying && router.currentRouteName === ROOM_INDEX)
        this.loadAsknicelySurvey(survey.url);
    } catch (error) {
      const isTimeout = error instanceof DOMException && ['AbortError', 'TimeoutError'].includes(error.name);
      logger.error(isTimeout ? 'request timeout' : 'error getting asknicely survey url', { error });
    }
  }

  private loadAsknicelySurvey(url: string) {
    this.screen.logger.info('adding survey url to frame');
    this.asknicelyUrl = url;
    this.#pageTimer = later(() => {
      if (!this.keepSurveyListener) this.removeSurveyEventListener();
    }, PAGE_TIMEOUT_MS);
  }

  keepFrame = (frame: HTMLIFrameElement) => {
    this.#frame = frame;
  };

  private handleAsknicelySurveyMessages = ({ data, source }: MessageEvent<{ key?: string } | null>) => {
    if (!this.#frame || source !== this.#frame.contentWindow) return;
    if (data?.key === 'conversation_loaded') {
      this.keepSurveyListener = true;
      this.screen.logger.info('showing asknicely survey');
      this.asknicelyModalState = 'open';
    } else if (data?.key === 'finished') {
      this.screen.logger.info('survey finished, closing survey modal');
      this.closeAsknicelyModal();
    }
  };

  @action
  closeAsknicelyModal() {
    if (this.asknicelyModalState !== 'open') return;
    this.asknicelyModalState = 'closing';
    this.screen.logger.info('survey closed');
    this.#closing = later(() => {
      this.asknicelyModalState = 'closed';
      this.asknicelyUrl = '';
      this.#frame = null;
      this.removeSurveyEventListener();
    }, CLOSING_MS);
  }

  private removeSurveyEventListener() {
    this.screen.logger.info('removing survey event listener');
    window.removeEventListener('message', this.handleAsknicelySurveyMessages);
    this.surveyListenerRemoved = true;
  }

  private handleAsknicelyOnTransition = () => {
    if (this.asknicelyModalState === 'open') {
      this.closeAsknicelyModal();
    } else if (this.asknicelyModalTimer && this.screen.router.currentRouteName !== ROOM_INDEX) {
      cancel(this.asknicelyModalTimer);
      this.asknicelyModalTimer = null;
    }
  };
}
