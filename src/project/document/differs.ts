const TOLERANCE = 0.0001;

const areNumbersEqual = (one: number, other: number): boolean =>
  one === other || Math.abs(one - other) < TOLERANCE || (Number.isNaN(one) && Number.isNaN(other));

/** Members that change without an edit of the user. */
const DIFF_IGNORE_KEYS: ReadonlySet<string> = new Set([
  'version',
  'ua',
  'created',
  'modify',
  'meta',
  'materialList',
  'materialTypeList',
  'sourceId',
  'groupTag',
  'charJSONs',
  'cover',
]);

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Whether two documents, or parts of them, differ in what the user would call the design. */
export function differs(one: unknown, other: unknown): boolean {
  if (one === other) return false;
  if (typeof one === 'number' && typeof other === 'number') return !areNumbersEqual(one, other);
  if (!isObject(one) || !isObject(other)) return one !== other;
  if (one instanceof Map || other instanceof Map) {
    if (!(one instanceof Map) || !(other instanceof Map) || one.size !== other.size) return true;
    return [...one].some(([key, value]) => !other.has(key) || differs(value, other.get(key)));
  }
  if (Array.isArray(one) || Array.isArray(other)) {
    if (!Array.isArray(one) || !Array.isArray(other) || one.length !== other.length) return true;
    return one.some((item, i) => differs(item, other[i]));
  }
  const [left, right] = [one, other] as Record<string, unknown>[];
  const keys = new Set([...Object.keys(left), ...Object.keys(right)]);
  for (const key of keys) if (!DIFF_IGNORE_KEYS.has(key) && differs(left[key], right[key])) return true;
  return false;
}
