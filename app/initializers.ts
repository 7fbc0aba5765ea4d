import type Application from '@ember/application';
import type ApplicationInstance from '@ember/application/instance';

interface Initializer<Target> {
  name?: string;
  initialize: (target: Target) => void;
}

type Modules<Target> = Record<string, { default?: Initializer<Target> } | undefined>;

const initializers: Modules<Application> = import.meta.glob('./initializers/*.ts', { eager: true });
const instanceInitializers: Modules<ApplicationInstance> = import.meta.glob('./instance-initializers/*.ts', {
  eager: true,
});

/** Lists the initializers with their names: `./initializers/setup-storage.ts` has the name `setup-storage`. */
function collect<Target>(modules: Modules<Target>): Required<Initializer<Target>>[] {
  return Object.entries(modules)
    .map(([path, module]) => ({ name: path.replace(/^\./, 'duru').replace(/\.ts$/, ''), module }))
    .filter(({ name }) => !name.endsWith('-test'))
    .map(({ name, module }) => {
      if (!module) throw new Error(`${name} must export an initializer.`);
      if (!module.default) throw new Error(`${name} must have a default export`);
      return { name: name.replace(/^.*\//, ''), ...module.default };
    });
}

export function registerInitializers(application: typeof Application) {
  collect(initializers).forEach((initializer) => application.initializer(initializer));
  collect(instanceInitializers).forEach((initializer) => application.instanceInitializer(initializer));
}
