import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import { createPlugins, type Answer, type Plugins } from '../../../../../../shells/phone/plugins.ts';

const connected = new WeakMap<PhoneApi, Plugins>();

/** Connects the plugins of the phone. Their answers come as events, because some plugins answer many times. */
export function connectPlugins(shell: PhoneApi): Plugins {
  const known = connected.get(shell);
  if (known) return known;

  const callbacks = new Map<number, { says: Answer; fails: Answer }>();
  let lastId = 0;
  shell.on('plugin', (event) => {
    const { says, fails } = callbacks.get(event.id) ?? {};
    if (!('goesOn' in event && event.goesOn)) callbacks.delete(event.id);
    if ('says' in event) says?.(event.says);
    else fails?.(event.fails);
  });
  const plugins = createPlugins((says, fails, service, action, args) => {
    const id = ++lastId;
    callbacks.set(id, { says, fails });
    shell.plugins.run(id, service, action, args).catch((error: unknown) => {
      callbacks.delete(id);
      fails(error);
    });
  });
  connected.set(shell, plugins);
  return plugins;
}
