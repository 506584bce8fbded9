import { OFFICIAL_MATERIAL_CHANNEL, type CodedName, type Material, type MaterialRow } from '@/protocol/materials';
import { PROCESSING_MODE } from '@/protocol/processing';

export const DEFAULT_MATERIAL_NAME = 'v2_4.unknown_material';

/** Stands for a material that isn't known. */
export const DEFAULT_MATERIAL = {
  id: 0,
  power: 0,
  name: { zh: DEFAULT_MATERIAL_NAME, en: DEFAULT_MATERIAL_NAME },
  image: '',
  thickness: null,
  diameter: null,
  perimeter: null,
  isMirror: false,
  isDangerous: false,
  processingData: {},
};

export interface MaterialLanguage {
  language: string;
  /** Gives texts that are none of the catalogue back as they are. */
  translate(text: string): string;
}

/** A record has its name in two languages; the catalogue has those of the built-in ones in all. */
export function nameOfMaterial({ id, name, channel }: Material, { language, translate }: MaterialLanguage): string {
  const { zh, en } = (name ?? {}) as { zh?: string; en?: string };
  const text = (language === 'zh-CN' ? zh : en) || en || zh || '';
  if (Number(id) === 0) return translate(text);
  if (channel !== OFFICIAL_MATERIAL_CHANNEL || !en || text !== en) return text;
  const key = `material_name.${en.toLowerCase().replaceAll(/\W+/g, '_')}`;
  const translated = translate(key);
  return translated === key ? text : translated;
}

export const MaterialOrigin = { VISUALLY_IDENTIFY: 'VISUALLY_IDENTIFY' } as const;
export const MATERIAL_RECOGNITION_UPLOAD_CONFIG_NAME = 'kvx-material-rc';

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

/** The materials that have parameters for at least one of the given kinds of processing. */
export function filterMaterialListByDeviceMode<Item extends Material>(types: readonly string[], materials: Item[]) {
  return materials.filter(({ processingData = {} }) => types.some(type => Object.hasOwn(processingData, type)));
}

/** Copies of the materials with the parameters of one device only. */
export function getCurrentDeviceParamsMaterial<Item extends Material>(materials: Item[], identifier: string): Item[] {
  return materials.map(material => ({ ...material, machineParas: rowsOf(material, identifier) }));
}

/** The processing modes for which a material has parameters on a device. */
export function getSupportModeList(material: Material, identifier: string): string[] {
  const modes = rowsOf(material, identifier).map(row => String(row.processingMode?.code));
  return [...new Set(modes)];
}

const rowsOf = ({ machineParas = [] }: Material, identifier: string) =>
  machineParas.filter(row => row.deviceMode?.code === identifier);

/** Puts the service's changes into a list: known materials in place, new ones at the end. */
export function formateUpdatedMaterials<Item extends Material>(
  materials: Item[],
  answer?: { addDetail?: Item[]; updateDetail?: Item[] } | null,
): Item[] {
  const changes = [...(answer?.addDetail ?? []), ...(answer?.updateDetail ?? [])];
  if (changes.length === 0) return materials;
  const byId = new Map(materials.map(material => [material.id, material]));
  for (const material of changes) byId.set(material.id, material);
  return [...byId.values()];
}
