/*
 * Shows the room code, and hides the line while there is none.
 */
import { say } from '/page/kit.js';

export default {
  beside: {
    html: '<p class="code">Room code <strong></strong></p>',
    update: (element, { room_code }) => {
      say(element, 'strong', room_code ?? '');
      element.hidden = !room_code;
    },
  },
};
