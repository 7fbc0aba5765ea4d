import DuruRoute from '../lib/bases/duru-route.ts';

interface Model {
  stage: string;
}

/** Open to everybody, since the screen itself tells who may set up devices. */
export default class BoxSetup extends DuruRoute<Model> {
  model({ stage }: Record<string, unknown>) {
    return { stage } as Model;
  }
}
