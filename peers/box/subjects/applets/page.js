/*
 * Shows the name and captions of the active applet, and hides the section when none runs or it is
 * hidden.
 */
import { say } from '/page/kit.js';

export default {
  over: {
    html: '<section class="applet"><h2></h2><p></p></section>',
    update: (element, { activeApplet }) => {
      element.hidden = !activeApplet || activeApplet.hidden;
      say(element, 'h2', activeApplet?.applet_config.display_name ?? activeApplet?.applet_config.name);
      say(element, 'p', activeApplet?.captions.join('\n'));
    },
  },
};
