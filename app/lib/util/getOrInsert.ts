export function getOrInsert<Key, Value>(map: Map<Key, Value>, key: Key, value: Value) {
  const known = map.get(key);
  if (known !== undefined || map.has(key)) return known as Value;
  map.set(key, value);
  return value;
}
