const FORMAT = new Intl.DateTimeFormat('en-GB', {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h12', // with `hour12`, some engines write 12:07PM as 00:07PM
});

/** Writes a date with the day first: 25/03/2024 02:07PM. Returns an empty text for a date that can't be read. */
export function formatDate(date?: Date | number | string | null) {
  if (date === undefined || date === null || date === '') return '';
  const time = new Date(date);
  // The browser throws an error for such a date, and the page would never change again.
  if (isNaN(time.getTime())) return '';
  return FORMAT.format(time)
    .replace(',', '')
    .replace(/\s*([ap]m)$/i, (_match, half: string) => half.toUpperCase());
}
