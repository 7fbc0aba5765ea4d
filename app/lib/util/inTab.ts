/**
 * Uses the storage that lives as long as this tab, also when the browser reloads the page. Returns undefined if the
 * browser refuses it. The client then only remembers things while the page lives.
 */
export function inTab<Value>(use: (storage: Storage) => Value) {
  try {
    return use(sessionStorage);
  } catch {
    return undefined;
  }
}
