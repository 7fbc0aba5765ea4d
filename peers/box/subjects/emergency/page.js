/*
 * Shows the emergency message with its picture and hides the section when there is none. `src` is
 * assigned only when the address differs, because assigning it loads the image again.
 */
import { say } from '/page/kit.js';

export default {
  over: {
    html: '<section class="emergency" role="alert"><img alt=""><p></p></section>',
    update: (element, { emergency }) => {
      element.hidden = !emergency;
      say(element, 'p', emergency?.message);
      const picture = element.querySelector('img');
      const address = emergency?.splash_url ?? '';
      if (picture.getAttribute('src') !== address) picture.src = address;
    },
  },
};
