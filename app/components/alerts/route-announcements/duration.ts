type Form = 'long' | 'short';

const count = (value: number, unit: string) => (value ? [`${value} ${unit}${value > 1 ? 's' : ''}`] : []);

/** Writes 90 seconds as `1 minute 30 seconds`, or as `1 min 30 secs`. */
export function formatDuration(seconds: number, form: Form) {
  const isLong = form === 'long';
  return [
    ...count(Math.floor(seconds / 3600), 'hour'),
    ...count(Math.floor(seconds / 60) % 60, isLong ? 'minute' : 'min'),
    ...count(Math.floor(seconds % 60), isLong ? 'second' : 'sec'),
  ].join(' ');
}

const CLOCK = new Intl.DateTimeFormat('en-US', { hour: 'numeric', minute: '2-digit', hourCycle: 'h12' });

/** Writes the seconds since midnight as an English time of day, such as `9:05 AM`. */
export function formatStart(date: string, seconds: number) {
  const midnight = new Date(`${date.slice(0, 10)}T00:00`);
  if (isNaN(midnight.getTime())) return '';
  // Some browsers put a narrow space before AM and PM. Replace it by a normal space.
  return CLOCK.format(midnight.getTime() + seconds * 1000).replace(/\s/g, ' ');
}
