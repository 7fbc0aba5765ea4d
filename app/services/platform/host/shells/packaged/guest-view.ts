import type { PackagedAppEvents, PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import { uuid } from '../../../../../lib/util/uuid.ts';

type Told<Name extends keyof PackagedAppEvents> = Omit<PackagedAppEvents[Name], 'view'>;

interface Handlers {
  /** Is called when the frame begins to open an address. */
  begins?: (event: Told<'view.begins'>) => void;
  loaded: () => void;
  failed?: (event: Told<'view.failed'>) => void;
  logged?: (event: Told<'view.logged'>) => void;
}

/** Creates a frame for another website. The program around the client reports what happens in this frame. */
export function createGuestView({ on }: PackagedAppApi, { begins, failed, loaded, logged }: Handlers) {
  const element = document.createElement('iframe');
  // The program around the client reports the events of all frames that show other websites. Each event contains the
  // name of its frame.
  element.name = uuid();
  const isMine = ({ view }: { view: string }) => view === element.name;
  const stops = [
    on('view.begins', (event) => isMine(event) && begins?.(event)),
    on('view.loaded', (event) => isMine(event) && loaded()),
    on('view.failed', (event) => isMine(event) && failed?.(event)),
    on('view.logged', (event) => isMine(event) && logged?.(event)),
  ];
  return {
    element,
    close: () => {
      for (const stop of stops) stop();
      element.remove();
    },
  };
}
