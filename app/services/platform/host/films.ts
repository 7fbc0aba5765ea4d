import type { DesktopFace } from '../../../../shells/desktop/face.ts';
import type { OpaqueFile } from '../files.ts';
import type { Films } from './index.ts';

/** What every shell that plays films has in common. */
interface Shell {
  films: DesktopFace['films'];
  on(name: 'film.ended', handler: (path: string) => void): () => void;
}

/** Lets boxes play the files of this device. The shell connects to them, since a page can't. */
export function createFilms(shell: Shell, pathOf: (file: OpaqueFile) => string): Films {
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
