import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../../../lib/bases/duru-route.ts';
import type StorageService from '../../../../services/storage/index.ts';

export interface WhiteboardModel {
  /** "whiteboard", or the address of a picture to draw on. */
  url: string;
  backRoute: string;
  annotatingCamera: boolean;
  storage: StorageService;
}

export default class Whiteboard extends AuthenticatedRoute<WhiteboardModel> {
  @service declare storage: StorageService;

  queryParams = { annotating_camera: { refreshModel: true } };

  model(params: { annotating_camera?: unknown; back_route: string; url: string }) {
    const annotatingCamera = String(params.annotating_camera) === 'true';
    return { annotatingCamera, backRoute: params.back_route, storage: this.storage, url: params.url };
  }
}
