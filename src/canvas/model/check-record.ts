import { nanoid } from 'nanoid';
import { deepCopy, isPlainRecord } from './deep-copy';
import type { ElementRecord } from './record';

const NUMBERS = [
  'x',
  'y',
  'angle',
  'offsetX',
  'offsetY',
  'zOrder',
  'width',
  'height',
  'radius',
  'lineColor',
  'fillColor',
  'originWidth',
  'originHeight',
] as const;
const PAIRS = ['scale', 'skew', 'pivot', 'localSkew', 'endPoint'] as const;
const PAINT_NUMBERS = ['color', 'alpha', 'width', 'miterLimit', 'alignment'] as const;

/**
 * Ids and tags are keys of plain records, where these names mean something else: what is stored below them would reach
 * every object of the page.
 */
export const NO_IDS: readonly string[] = Object.getOwnPropertyNames(Object.prototype);

/** Numbers stay, numeric texts become numbers, anything else goes: the element then keeps its default. */
function checkNumbers(record: Record<string, any>, keys: readonly string[]): void {
  for (const key of keys) {
    if (!Object.hasOwn(record, key)) continue;
    const value = typeof record[key] === 'string' && record[key].trim() ? Number(record[key]) : record[key];
    if (Number.isFinite(value)) record[key] = value;
    else delete record[key];
  }
}

function checkPoints(record: ElementRecord): void {
  const { points } = record;
  if (!Array.isArray(points)) {
    delete record.points;
    return;
  }
  const isFlat = typeof points[0] !== 'object';
  const sound = isFlat
    ? points
        .map(value => (value === null ? Number.NaN : Number(value)))
        .filter((_value, i, all) => Number.isFinite(all[i - (i % 2)]) && Number.isFinite(all[i - (i % 2) + 1]))
    : points.filter(point => Number.isFinite(point?.x) && Number.isFinite(point?.y));
  // Handles are held by the number of their point.
  if (!isFlat && sound.length < points.length) delete record.controlPoints;
  record.points = sound;
}

/** A sound copy of a record from outside: numbers are numbers, fields that nobody knows stay. */
export function checkElementRecord(input: unknown): ElementRecord | undefined {
  if (!isPlainRecord(input) || typeof input.type !== 'string') return undefined;
  const record = deepCopy(input) as ElementRecord;
  if (typeof record.id === 'number') record.id = String(record.id);
  else if (typeof record.id !== 'string') delete record.id;
  for (const key of ['groupTag', 'layerTag', 'sourceId'])
    if (NO_IDS.includes(record[key] as string)) delete record[key];
  checkNumbers(record, NUMBERS);
  for (const key of PAIRS) {
    if (!(key in record)) continue;
    if (isPlainRecord(record[key])) checkNumbers(record[key] as object, ['x', 'y']);
    else delete record[key];
  }
  for (const key of ['fill', 'stroke'] as const) {
    if (isPlainRecord(record[key])) checkNumbers(record[key], PAINT_NUMBERS);
    else delete record[key];
  }
  if ('points' in record) checkPoints(record);
  if (isPlainRecord(record.mask)) record.mask = checkElementRecord(record.mask) ?? null;
  if (Array.isArray(record.charJSONs))
    record.charJSONs = record.charJSONs.flatMap(glyph => checkElementRecord(glyph) ?? []);
  return record;
}

export interface CheckedRecords {
  records: ElementRecord[];
  /** What is no element record. A file that had it gets it back. */
  unreadable: unknown[];
  /** Elements that shared an id with another one, or couldn't have theirs: their processing settings have to be copied to the new id. */
  renewedIds: { id: string; formerId: string }[];
}

/** Records of one canvas as they come from a file, the clipboard or an extension. */
export function checkElementRecords(input: unknown): CheckedRecords {
  const used = new Set(NO_IDS);
  const renewedIds: CheckedRecords['renewedIds'] = [];
  const unreadable: unknown[] = [];
  const records = (Array.isArray(input) ? input : []).flatMap(item => {
    const record = checkElementRecord(item);
    if (!record) unreadable.push(item);
    return record ?? [];
  });
  for (const record of records) {
    if (!record.id) continue;
    if (used.has(record.id)) {
      const formerId = record.id;
      record.id = nanoid();
      renewedIds.push({ id: record.id, formerId });
    }
    used.add(record.id);
  }
  return { records, unreadable, renewedIds };
}
