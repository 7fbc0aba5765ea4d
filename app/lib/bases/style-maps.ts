type StyleMap = Record<string, string>;

/**
 * The class names of each component's styles, by the component's folder. The build makes each component add its own
 * (`build/parts.mjs`).
 */
const maps = new Map<string, StyleMap>();

export const addStyleMap = (folder: string, map: StyleMap) => void maps.set(folder, map);

const kebab = (name: string) => name.replace(/([a-z\d])([A-Z])/g, '$1-$2').toLowerCase();

/**
 * Returns the styles of a component by its class name: those of `RouteBoxSetup_StageProfile` are in
 * `components/box-setup/route-box-setup/stage-profile`.
 */
export function styleMapOf(className: string): StyleMap {
  const folder = className.split('_').map(kebab).join('/');
  const map = maps.get(folder);
  if (!map) throw new Error(`${className} has no style map: duru/components/*/${folder}/styles is missing`);
  return map;
}
