import { AuthenticatedRoute } from '../lib/bases/duru-route.ts';

interface Model {
  mode: string;
  org_name: string;
}

export default class Switch extends AuthenticatedRoute<Model> {
  model({ mode, org_name }: Record<string, unknown>) {
    return { mode, org_name } as Model;
  }
}
