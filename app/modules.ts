import {
  BooleanTransform,
  DateTransform,
  NumberTransform,
  StringTransform,
} from '@warp-drive/legacy/serializer/transform';
import SortableState from 'ember-sortable/services/ember-sortable-internal-state';
import Router from './router.ts';

const folders = import.meta.glob(
  [
    './{routes,controllers,models,adapters,serializers,authenticators,session-stores}/**/*.ts',
    // These templates are loaded before the client starts. `screens.ts` loads the others later.
    './templates/{application,application-*,error,index,select-org}.gts',
  ],
  { eager: true },
);

// The framework asks for `services/socket`, not for `services/socket/index`.
const services = Object.fromEntries(
  Object.entries(import.meta.glob('./services/*/index.ts', { eager: true })).map(([path, module]) => [
    path.replace('/index.ts', ''),
    module,
  ]),
);

/**
 * The modules that the framework looks up by name from the start. `screens.ts` registers the other screens when they
 * are loaded. Components aren't listed here, because the code imports them.
 */
export default {
  ...folders,
  ...services,
  // The items of a sortable list find their list through this service.
  './services/ember-sortable-internal-state': { default: SortableState },
  './router': { default: Router },
  './transforms/boolean': { default: BooleanTransform },
  './transforms/date': { default: DateTransform },
  './transforms/number': { default: NumberTransform },
  './transforms/string': { default: StringTransform },
};
