import type { DesktopApi, ProgramEvent } from '../../../../../../shells/desktop/api.ts';
import type { ProgramHandlers, Programs } from '../../index.ts';

export function createPrograms(shell: DesktopApi): Programs {
  const running = new Map<number, ProgramHandlers>();
  /** Events that arrive before the page knows the id of the program that it has just started. */
  const early: ProgramEvent[] = [];

  function handle(event: ProgramEvent) {
    const handlers = running.get(event.id);
    if (!handlers) return void early.push(event);
    if ('ended' in event) {
      running.delete(event.id);
      handlers.ended?.(event.ended);
    } else if (event.from === 'errors') handlers.error?.(event.line);
    else handlers.line?.(event.line);
  }
  shell.on('program', handle);

  async function start(name: string, args: string[], handlers: ProgramHandlers) {
    const id = await shell.programs.start(name, args);
    running.set(id, handlers);
    for (const event of early.splice(0)) handle(event);
    return { write: (line: string) => shell.programs.write(id, line), stop: () => shell.programs.stop(id) };
  }

  async function run(name: string, args: string[]) {
    const lines: string[] = [];
    const errors: string[] = [];
    const { promise, resolve } = Promise.withResolvers<{
      code: number | null;
      signal: string | null;
      error?: string;
    }>();
    await start(name, args, { line: (line) => lines.push(line), error: (line) => errors.push(line), ended: resolve });
    const { code, signal, error } = await promise;
    if (code === 0) return lines.join('\n');
    throw new Error(error ?? (errors.join('\n') || `${name} ended with ${code ?? signal}`));
  }

  return { start, run };
}
