import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type { NativeModules } from '../../../modules.ts';

const LEFT_BUTTON = 272;
/**
 * The module that moves the mouse counts in parts of the screen. The screen's whole width has this many parts, and so
 * has its whole height.
 */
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
