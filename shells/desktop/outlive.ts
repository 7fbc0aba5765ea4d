/** The application brings the alarms, so it must not end because a small part of it has failed. */
export function outliveFailures() {
  for (const event of ['uncaughtException', 'unhandledRejection'] as const)
    process.on(event, (error) => console.warn('a part of Duru has failed:', error));
  // Whoever started Duru in a terminal may have closed it. Each warning then fails, and would cause the next one.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}
