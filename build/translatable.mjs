const PLACES = ['outlet', 'yield'];
const isText = (node) =>
  node.type === 'TextNode'
    ? node.chars.trim() !== ''
    : node.type === 'MustacheStatement' && !PLACES.includes(node.path.original) && !/_html/.test(node.params[0]?.value);

/**
 * Browsers that translate a page replace its texts by elements of their own. The framework then doesn't find the text
 * that it wants to remove, and the page never changes again. So a text that can go alone gets a `<span>`, which stays.
 */
export default ({ syntax: { builders } }) => ({
  name: 'translatable',
  visitor: {
    Block(block) {
      block.body = block.body.map((node) => (isText(node) ? builders.element('span', { children: [node] }) : node));
    },
  },
});
