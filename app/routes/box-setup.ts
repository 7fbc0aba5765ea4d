import DuruRoute from '../lib/bases/duru-route.ts';

interface Model {
  stage: string;
}

/** Everybody can open this route. If the user may not set up devices, the screen says so. */
export default class BoxSetup extends DuruRoute<Model> {
  model({ stage }: Record<string, unknown>) {
    return { stage } as Model;
  }
}
