import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';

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
