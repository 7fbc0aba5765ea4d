import { AuthenticatedRoute } from '../../../../lib/bases/duru-route.ts';

interface Params {
  back_route: string;
  url: string;
  annotating_camera?: string | boolean;
}

export interface WhiteboardModel {
  /** "whiteboard", or the address of a picture to draw on. */
  url: string;
  backRoute: string;
  annotatingCamera: boolean;
}

export default class Whiteboard extends AuthenticatedRoute<WhiteboardModel> {
  queryParams = { annotating_camera: { refreshModel: true } };

  model({ annotating_camera, back_route, url }: Params) {
    return { annotatingCamera: String(annotating_camera) === 'true', backRoute: back_route, url };
  }
}
