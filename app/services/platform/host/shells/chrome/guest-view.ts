import type { PackagedAppFace } from '../../../../../../shells/packaged/face.ts';
import { uuid } from '../../../../../lib/util/uuid.ts';

interface Handlers {
  /** The page leads to this address. */
  begins: (address: string) => void;
  loaded: () => void;
}

/** A page of others inside the client's. It gets nothing of the host, which tells where it goes. */
export function createGuestView({ on }: PackagedAppFace, { begins, loaded }: Handlers) {
  const element = document.createElement('iframe');
  // By this name the host knows it.
  element.name = uuid();
  const stops = [
    on('view.begins', ({ address, view }) => view === element.name && begins(address)),
    on('view.loaded', ({ view }) => view === element.name && loaded()),
  ];
  return {
    element,
    close: () => {
      for (const stop of stops) stop();
      element.remove();
    },
  };
}
