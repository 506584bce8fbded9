/** Copies lists, plain records and dates all the way down; anything else stays the same object. */
export function deepCopy<T>(value: T): T {
  if (value === null || typeof value !== 'object') return value;
  if (Array.isArray(value)) return value.map(deepCopy) as T;
  if (value instanceof Date) return new Date(value.getTime()) as T;
  if (!isPlainRecord(value)) return value;
  const copy: Record<string | symbol, unknown> = {};
  for (const key of Object.keys(value)) if (key !== '__proto__') copy[key] = deepCopy(value[key]);
  for (const key of Object.getOwnPropertySymbols(value)) copy[key] = deepCopy((value as typeof copy)[key]);
  return copy as T;
}

export function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (value === null || typeof value !== 'object') return false;
  const prototype = Object.getPrototypeOf(value);
  // Records of another frame have another `Object.prototype`, but that is the end of their chain, too.
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** Merges copies of the source's entries into the target: records key by key, lists as a whole. */
export function mergeDeep<T extends object>(target: T, source: object): T {
  const into = target as Record<string, unknown>;
  for (const [key, value] of Object.entries(source)) {
    if (key === '__proto__') continue;
    const current = Object.hasOwn(into, key) ? into[key] : undefined;
    if (isPlainRecord(value) && isPlainRecord(current)) mergeDeep(current, value);
    else into[key] = deepCopy(value);
  }
  return target;
}

/** Whether the object has at least one of the properties, given as names or dotted paths such as "style.fontSize". */
export function hasAnyKey(object: unknown, paths: readonly string[]): boolean {
  return paths.some(path => {
    let value = object;
    for (const key of path.split('.')) {
      if (value === null || typeof value !== 'object' || !Object.hasOwn(value, key)) return false;
      value = (value as Record<string, unknown>)[key];
    }
    return true;
  });
}
