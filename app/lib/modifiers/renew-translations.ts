import { modifier } from 'ember-modifier';

const isTranslation = (node?: Node | null) => node instanceof HTMLElement && node.localName === 'font';

/**
 * Browsers that translate a page put an element in the place of each text. The client goes on writing into the text that
 * is gone, so a button would keep its first label. This modifier puts each text that has changed back into the page, where
 * the browser translates it anew.
 */
export default modifier((page: HTMLElement) => {
  const translations = new WeakMap<Node, ChildNode>();

  const texts = new MutationObserver((changes) => {
    for (const { target } of changes) {
      translations.get(target)?.replaceWith(target);
      translations.delete(target);
    }
  });
  const places = new MutationObserver((changes) => {
    for (const { addedNodes, nextSibling, previousSibling, removedNodes } of changes) {
      const [text] = removedNodes;
      const translation = [addedNodes[0], previousSibling, nextSibling].find(isTranslation);
      if (!(text instanceof Text) || !translation) continue;
      translations.set(text, translation as ChildNode);
      texts.observe(text, { characterData: true });
    }
  });
  places.observe(page, { childList: true, subtree: true });
  return () => {
    places.disconnect();
    texts.disconnect();
  };
});
