const FORMAT = new Intl.DateTimeFormat('en-GB', {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h12', // with `hour12`, some engines write 12:07PM as 00:07PM
});

/** Writes a date with the day first: 25/03/2024 02:07PM. */
export function formatDate(date?: Date | number | string | null) {
  if (date === undefined || date === null || date === '') return '';
  return FORMAT.format(new Date(date))
    .replace(',', '')
    .replace(/\s*([ap]m)$/i, (_match, half: string) => half.toUpperCase());
}
