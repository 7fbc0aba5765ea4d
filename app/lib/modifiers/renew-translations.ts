import { modifier } from 'ember-modifier';

const isTranslation = (node?: Node | null): node is Element => node instanceof Element && node.localName === 'font';

/**
 * Browsers that translate a page put a `font` element in the place of each text. The client goes on writing into the
 * text that is gone, so a button would keep its first label. When the client removes that text, it fails, and the
 * screen never changes again. So this modifier puts each text back beside its translation, but empty. When the client
 * writes into it, the translation goes, and the browser translates the new words.
 */
export default modifier((page: HTMLElement) => {
  const texts = new WeakMap<Node, { translation: Element; words: string }>();

  function putBack(text: Text, translation: Element) {
    texts.set(text, { translation, words: text.data });
    text.data = '';
    translation.before(text);
  }

  function endTranslation(text: Node) {
    texts.get(text)?.translation.remove();
    texts.delete(text);
  }

  function followText(text: Text, near: (Node | null | undefined)[]) {
    const known = texts.get(text);
    const translation = near.find(isTranslation);
    if (!text.isConnected) {
      // Either the client has removed the text, or the browser has just translated it.
      if (known) endTranslation(text);
      else if (translation) putBack(text, translation);
    } else if (known && !known.translation.isConnected) {
      // The user wants to read the page as it was, so the browser has put the text into its old place.
      text.data = known.words;
      texts.delete(text);
    }
  }

  const observer = new MutationObserver((changes) => {
    for (const { addedNodes, nextSibling, previousSibling, removedNodes, target, type } of changes) {
      if (type === 'characterData') endTranslation(target);
      else if (removedNodes.length > 0) {
        for (const node of removedNodes)
          if (node instanceof Text) followText(node, [addedNodes[0], previousSibling, nextSibling]);
      }
    }
    // Forget the changes that this function has just made.
    observer.takeRecords();
  });
  observer.observe(page, { characterData: true, childList: true, subtree: true });
  return () => observer.disconnect();
});
