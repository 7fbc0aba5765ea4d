import { AuthenticatedRoute } from '../../../../lib/bases/duru-route.ts';

export default class PlayContentToolbar extends AuthenticatedRoute<{ displayId: string }> {
  model({ display_id }: { display_id: string }) {
    return { displayId: display_id };
  }
}
