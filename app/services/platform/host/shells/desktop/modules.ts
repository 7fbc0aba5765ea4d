import type Logger from '../../../../../lib/logger/index.ts';
import { arrayP, numberP, objectP, optionalP, stringP, unknownP } from '../../../../../lib/validation/index.ts';
import { tryParseJson } from '../../../../../lib/util/tryParseJson.ts';
import { logLine, MODULES, type Heard, type Module, type ModuleName, type NativeModules } from '../../../modules.ts';
import type { Programs } from '../../index.ts';

/** A request to a module fails after this time, so that a share doesn't wait for ever. */
const TIMEOUT_MS = 5000;

/** A module sends answers, which have the id of the call, and events. */
const messageP = objectP({
  id: optionalP(numberP),
  result: unknownP,
  error: optionalP(stringP),
  event: optionalP(stringP),
  data: optionalP(arrayP(unknownP)),
});

interface Question {
  resolve: (answer: unknown) => void;
  reject: (error: Error) => void;
}

/** Each module is a program. The client and the module send each other lines of JSON. */
export function createModules(programs: Programs, installed: string[], logger: Logger): NativeModules {
  const common = new Map<ModuleName, Promise<unknown>>();
  const listeners = new Set<[name: ModuleName, heard: Heard]>();

  async function load<Name extends ModuleName>(name: Name, heard: Heard = () => {}) {
    const questions = new Map<number, Question>();
    let lastId = 0;
    const ask = (id: number, send?: () => Promise<void>) =>
      new Promise<unknown>((resolve, reject) => {
        const late = setTimeout(() => questions.get(id)?.reject(new Error(`${name} does not answer`)), TIMEOUT_MS);
        const settle = () => {
          clearTimeout(late);
          questions.delete(id);
        };
        questions.set(id, {
          resolve: (answer) => (settle(), resolve(answer)),
          reject: (error) => (settle(), reject(error)),
        });
        send?.().catch(reject);
      });

    const loaded = ask(0);
    loaded.catch(() => {}); // without this empty handler, a failure before the `await` below would count as unhandled
    const program = await programs.start(name, [], {
      line: (line) => {
        const message = messageP(tryParseJson(line));
        if (!message.success) return;
        const { id, result, error, event, data = [] } = message.value;
        if (event === 'loaded') questions.get(0)?.resolve(null);
        else if (event !== undefined) heard(event, ...data);
        else if (error !== undefined) questions.get(id ?? -1)?.reject(new Error(`${name}: ${error}`));
        else questions.get(id ?? -1)?.resolve(result);
      },
      ended: ({ code, signal, error }) => {
        const reason = new Error(error ?? `${name} ended with ${code ?? signal}`);
        for (const { reject } of questions.values()) reject(reason);
        heard('ended');
      },
    });
    const end = () => void program.stop();
    await loaded.catch((error: unknown) => {
      end();
      throw error;
    });

    const calls = Object.entries(MODULES[name]).map(([call, answerP]) => [
      call,
      async (...args: unknown[]) => {
        const id = ++lastId;
        const answer = answerP(await ask(id, () => program.write(JSON.stringify({ id, call, args }))));
        if (!answer.success) throw new Error(`${name}: ${answer.error.display()}`);
        return answer.value;
      },
    ]);
    return { ...(Object.fromEntries(calls) as Module<Name>), end };
  }

  return {
    isInstalled: (name) => installed.includes(name),
    load,
    use: <Name extends ModuleName>(name: Name) => {
      const known = common.get(name) as Promise<Module<Name>> | undefined;
      if (known) return known;
      const module = load(name, (event, ...data) => {
        if (event === 'ended') common.delete(name);
        if (event === 'log') logLine(logger, data);
        for (const [wanted, heard] of listeners) if (wanted === name) heard(event, ...data);
      });
      common.set(name, module);
      module.catch(() => common.delete(name));
      return module;
    },
    listen: (name, heard) => {
      const listener: [ModuleName, Heard] = [name, heard];
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
