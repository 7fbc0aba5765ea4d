type StyleMap = Record<string, string>;

const FILES = import.meta.glob<StyleMap>('../../components/**/styles.module.css', { eager: true, import: 'default' });

const maps = new Map(
  Object.entries(FILES).map(([path, map]) => [path.replace('../../', 'duru/').replace('.module.css', ''), map]),
);

const kebab = (name: string) => name.replace(/([a-z\d])([A-Z])/g, '$1-$2').toLowerCase();

/** `RouteBoxSetup_StageProfile` lives in `components/route-box-setup/stage-profile`, and so do its styles. */
export function styleMapOf(className: string): StyleMap {
  const path = `duru/components/${className.split('_').map(kebab).join('/')}/styles`;
  const map = maps.get(path);
  if (!map) throw new Error(`${className} has no style map: ${path} is missing`);
  return map;
}
