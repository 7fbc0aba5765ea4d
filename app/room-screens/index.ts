import type Owner from '@ember/owner';

interface Resolver {
  addModules(modules: object): void;
}

/** Nobody starts in a room, so the first screen doesn't carry what is only seen there. */
export async function loadRoomScreens(owner: Owner) {
  const { default: templates } = await import('./templates.ts');
  const modules = Object.entries(templates).map(([path, module]) => [path.replace('../', './'), module]);
  (owner.lookup('resolver:current') as Resolver).addModules(Object.fromEntries(modules) as object);
}

/** Whether a room has this screen: `clocks` for the route `home.rooms.room.clocks`. */
export const hasRoomScreen = (owner: Owner, name: string) =>
  owner.lookup(`template:home/rooms/room/${name}`) !== undefined;
