function pairs(name: string, value: unknown): [string, string][] {
  if (value === undefined) return [];
  if (Array.isArray(value)) return value.flatMap((item) => pairs(`${name}[]`, item));
  if (value === null) return [[name, '']];
  if (typeof value !== 'object') return [[name, `${value as string | number | boolean}`]];
  return Object.entries(value).flatMap(([key, item]) => pairs(`${name}[${key}]`, item));
}

/**
 * Writes lists and records in the form that the backend reads: `scopes[]=drive&user[name]=Ada`, but with encoded
 * brackets.
 */
export const serializeQueryParams = (parameters: Record<string, unknown>) =>
  new URLSearchParams(Object.entries(parameters).flatMap(([name, value]) => pairs(name, value))).toString();
