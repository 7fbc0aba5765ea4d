import { say } from '/page/kit.js';

const tellTime = (element) =>
  say(element, 'time', new Date().toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }));

setInterval(() => tellTime(document), 1000);

function update(element, { data }) {
  say(element, 'figcaption', data.widget_config.title);
  tellTime(element);
}

export default {
  displays: {
    widget: { html: '<figure class="widget"><time></time><figcaption></figcaption></figure>', update },
  },
};
