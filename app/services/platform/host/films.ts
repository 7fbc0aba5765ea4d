import type { DesktopFace } from '../../../../shells/desktop/face.ts';
import type { PhoneFace } from '../../../../shells/phone/face.ts';
import type { OpaqueFile } from '../files.ts';
import type { Films } from './index.ts';

/** Lets boxes play the files of this device. The shell connects to them, since a page can't. */
export function createFilms(shell: DesktopFace | PhoneFace, pathOf: (file: OpaqueFile) => string): Films {
  return {
    serve: async (file, box, ended) => {
      const path = pathOf(file);
      const stop = shell.on('film.ended', (film) => {
        if (film !== path) return;
        stop();
        ended();
      });
      await shell.films.serve({ ...box, path });
    },
  };
}
