import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type { NativeModules } from '../../../modules.ts';

const LEFT_BUTTON = 272;
/** The module measures the place of the mouse in parts of the screen. This is the whole width, or the whole height. */
const WHOLE = 65_535;

/** Clicks into the middle of the client's window, which closes menus that the system has opened in front of it. */
export async function clickWindow({ window }: DesktopApi, modules: NativeModules) {
  const robot = await modules
    .use('robot_pen')
    .catch(() => modules.use('robot_touch'))
    .catch(() => modules.use('robot'));
  const screen = await robot.getScreenSize(-1);
  const { left, top, width, height } = await window.state();
  const place = [((left + width / 2) / screen.width) * WHOLE, ((top + height / 2) / screen.height) * WHOLE];
  await robot.mouseClick(...place, true, LEFT_BUTTON);
  await robot.mouseClick(...place, false, LEFT_BUTTON);
}
