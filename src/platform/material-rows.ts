import type { CodedName, MaterialRow } from '@/protocol/materials';
import { PROCESSING_MODE } from '@/protocol/processing';

const COMBINED_MODES: readonly unknown[] = [
  PROCESSING_MODE.LASER_PLANE,
  PROCESSING_MODE.KNIFE_COMBINE,
  PROCESSING_MODE.PRESS_PRINT,
  PROCESSING_MODE.BRUSH_PAINTING,
  PROCESSING_MODE.INK_PRINT,
  PROCESSING_MODE.HOT_PEN,
];
const ANY_POWER = 'KM710';

export interface MaterialRowFilter {
  identifier: string;
  processingMode: string;
  processingTypes: readonly string[];
  powers: readonly number[];
}

/** Whether a row holds for a device, its mode, its laser powers and the wanted kinds of processing. */
export function matchesMaterialRow(row: MaterialRow, filter: MaterialRowFilter): boolean {
  const mode = row.processingMode?.code;
  const fitsMode =
    filter.processingMode === PROCESSING_MODE.FREE_COMBINATION
      ? COMBINED_MODES.includes(mode)
      : mode === filter.processingMode;
  return (
    row.deviceMode?.code === filter.identifier &&
    fitsMode &&
    filter.processingTypes.includes(String(row.processingType?.code)) &&
    (filter.identifier === ANY_POWER || filter.powers.includes(Number(row.laserPower?.code)))
  );
}

/** Parameters that come from the user's brush, not from the material. */
export const BRUSH_PARAM_KEYS: readonly string[] = [
  'brush',
  'brushID',
  'brushData',
  'officeBrush',
  'lineOffset',
  'pressWidth',
];

const FIELDS: Record<string, { from: string; kind: 'text' | 'number'; part?: keyof CodedName }> = {
  processingLightSource: { from: 'laserSource', kind: 'text', part: 'code' },
  density: { from: 'density', kind: 'number', part: 'name' },
  bitmapMode: { from: 'bitmapMode', kind: 'text', part: 'name' },
  planType: { from: 'planType', kind: 'text', part: 'code' },
  processHead: { from: 'processHead', kind: 'text', part: 'code' },
  dotDuration: { from: 'dotTime', kind: 'number' },
  press: { from: 'pressHeadType', kind: 'text', part: 'code' },
};
const LIGHT_SOURCE_IS_PLAN = ['KM540', 'KM550-CLASS-4', 'Drava'];

function readField(name: string, row: MaterialRow): unknown {
  if (name === 'powerMinMaxRange') return row.power && [Number(row.minPower) > 0 ? row.minPower : 1, row.power];
  if (!Object.hasOwn(FIELDS, name)) return row[name];
  const { from, kind, part } = FIELDS[name];
  const whole = row[from];
  const value = (part && (whole as CodedName | undefined)?.[part]) ?? whole;
  return kind === 'number' ? Number(value) : value;
}

/** What a row says, in the field names of a device's parameter template. Where it is empty or 0 it says nothing. */
export function convertMaterialRow(
  row: MaterialRow,
  template: Record<string, unknown>,
  identifier: string,
): Record<string, unknown> {
  const names = Object.keys(template).filter(name => !BRUSH_PARAM_KEYS.includes(name));
  const said = names.map(name => [name, readField(name, row)] as const).filter(([, value]) => value);
  const parameters: Record<string, unknown> = Object.fromEntries(said);
  if (row.paraMatrix) parameters.paraMatrix = row.paraMatrix;
  if (row.matrixInfo) parameters.matrixInfo = row.matrixInfo;
  const source = LIGHT_SOURCE_IS_PLAN.includes(identifier)
    ? (parameters.processingLightSource ?? template.processingLightSource)
    : undefined;
  parameters.planType = source || readField('planType', row) || 'official';
  return { ...parameters, id: row.id, name: row.name };
}
