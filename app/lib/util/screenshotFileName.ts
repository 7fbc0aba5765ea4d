const LONGEST_NAME = 100;
const MINUTE_MS = 60_000;

/** `Room 4B` at 9:05:07 on 3 March 2025 gives `room_4b_20250303090507.jpg`. */
export function screenshotFileName(room: string, now = new Date()) {
  const name = room
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '_')
    .slice(0, LONGEST_NAME);
  const localTime = new Date(now.getTime() - now.getTimezoneOffset() * MINUTE_MS).toISOString();
  return `${name}_${localTime.replace(/\D/g, '').slice(0, 'yyyymmddhhmmss'.length)}.jpg`;
}
