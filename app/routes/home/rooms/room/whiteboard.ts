import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../../../lib/bases/duru-route.ts';
import type StorageService from '../../../../services/storage/index.ts';

export interface WhiteboardModel {
  /** The text "whiteboard" for the user's own boards, or the address of a picture to draw on. */
  url: string;
  backRoute: string;
  annotatingCamera: boolean;
  storage: StorageService;
}

export default class Whiteboard extends AuthenticatedRoute<WhiteboardModel> {
  @service declare router: RouterService;
  @service declare storage: StorageService;

  queryParams = { annotating_camera: { refreshModel: true } };

  model(params: { annotating_camera?: unknown; back_route: string; url: string }) {
    const annotatingCamera = String(params.annotating_camera) === 'true';
    return { annotatingCamera, backRoute: params.back_route, storage: this.storage, url: params.url };
  }

  /**
   * If the user drew on a picture, returns to the room after a reload, because the picture may have been lost with the
   * old page.
   */
  redirect({ url }: WhiteboardModel, { from }: Transition) {
    if (url !== 'whiteboard' && !from) this.router.transitionTo('home.rooms.room');
  }

  activate() {
    // A swipe with two fingers on a touchpad would lead back to the last screen.
    document.documentElement.style.overscrollBehaviorX = 'none';
  }

  deactivate() {
    document.documentElement.style.overscrollBehaviorX = '';
  }
}
