export const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Writes seconds as 01:02:03. */
export function formatSeconds([seconds]: unknown[], { hideHoursIfZero = false } = {}) {
  if (typeof seconds !== 'number') return undefined;
  const whole = Math.round(seconds);
  const hours = Math.floor(whole / 3600);
  const parts = [Math.floor(whole / 60) % 60, whole % 60];
  if (hours !== 0 || !hideHoursIfZero) parts.unshift(hours);
  return parts.map(twoDigits).join(':');
}
