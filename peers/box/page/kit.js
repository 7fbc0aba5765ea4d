/** Sets the text of all elements below `element` that match the selector. */
export function say(element, selector, text = '') {
  for (const part of element.querySelectorAll(selector)) part.textContent = text;
}

function build(html) {
  const template = document.createElement('template');
  template.innerHTML = html;
  return template.content.firstElementChild;
}

/**
 * Gives `parent` one element for each item. An element stays as long as its item, so that animations run on. Items have
 * a `key`, the `html` that they begin with, and `update(element)`.
 */
export function keep(parent, items) {
  const before = new Map([...parent.children].map((element) => [element.dataset.key, element]));
  items.forEach(({ html, key, update }, index) => {
    const element = before.get(key) ?? build(html);
    before.delete(key);
    element.dataset.key = key;
    if (parent.children[index] !== element) parent.insertBefore(element, parent.children[index] ?? null);
    update(element);
  });
  before.forEach((element) => element.remove());
}
