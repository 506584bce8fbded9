/** A value of the page storage that was stored as JSON. */
export function readStoredJSON<T>(key: string): T | undefined {
  const text = globalThis.localStorage?.getItem(key);
  if (!text) return undefined;
  try {
    return JSON.parse(text) as T;
  } catch (error) {
    console.error('[ Storage ] parse value error:', error);
    return undefined;
  }
}
