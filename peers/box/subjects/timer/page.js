const twoDigits = (value) => String(Math.floor(value)).padStart(2, '0');

function textOf({ phase, remainingTime, visible }) {
  if (!visible) return '';
  const seconds = Math.ceil(remainingTime / 1000);
  return phase === 'end' ? 'Time’s up!' : `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

export default {
  beside: {
    html: '<p role="timer"></p>',
    update: (element, { timer }) => {
      element.textContent = textOf(timer);
      element.className = `plate timer ${timer.position}`;
      element.dataset.phase = timer.phase;
    },
  },
};
