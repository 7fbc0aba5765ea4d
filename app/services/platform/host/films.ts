import type { DesktopApi } from '../../../../shells/desktop/api.ts';
import type { OpaqueFile } from '../files.ts';
import type { Films } from './index.ts';

/**
 * What this file needs from the shell, the program around the client's page. All shells have it except plain browsers,
 * which send films in another way.
 */
interface Shell {
  films: DesktopApi['films'];
  on(name: 'film.ended', handler: (path: string) => void): () => void;
}

/**
 * Lets boxes play the films of this device. The program around the client's page sends the films, because a page can't
 * open plain TCP connections.
 */
export function createFilms(shell: Shell, pathOf: (file: OpaqueFile) => string): Films {
  /** The films that this device is sending to boxes. A film for several displays is listed once for each of them. */
  const playing: { path: string; ended: () => void }[] = [];
  shell.on('film.ended', (path) => {
    const film = playing.find((one) => one.path === path);
    if (!film) return;
    playing.splice(playing.indexOf(film), 1);
    film.ended();
  });
  return {
    serve: async (file, box, ended) => {
      const path = pathOf(file);
      playing.push({ path, ended });
      await shell.films.serve({ ...box, path });
    },
  };
}
