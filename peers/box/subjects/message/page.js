export default {
  beside: {
    html: '<p class="plate message"></p>',
    update: (element, { message }) => {
      // `textContent` shows markup in a message as plain text.
      element.textContent = message?.message ?? '';
    },
  },
};
