import { cloneDeep } from 'lodash-es';
import { PROCESSING_TYPE } from '@/protocol/processing';
import type { Material, MaterialRow } from '@/protocol/materials';
import { convertMaterialRow, matchesMaterialRow } from './material-rows';

type Values = Record<string, any>;

/** For whom a material is converted. */
export interface MaterialParameters {
  /** The model's product id. */
  identifier: string;
  power: number | number[];
  /** By processing type. */
  defaultElementValues: Record<string, Values>;
}

export interface TransformRequest extends MaterialParameters {
  deviceMode: string;
  materialList: Material[];
  /** A truthy answer takes the row's place. */
  afterExtTransform?: (row: any) => Values | undefined;
}

const MODEL_FIELDS = 'deviceDynamicFields';
const COPIED = [
  'id',
  'name',
  'isDangerous',
  'thickness',
  'diameter',
  'perimeter',
  'isMirror',
  'fanGear',
  'purifierGear',
  'channel',
  'xcode',
  'categoryCode',
  'saleUrl',
];
const SEVERAL_LASERS = 'KM710';

/** Device values that a material brings beside its dimensions. */
function extraFieldsOf(material: Material, identifier: string): Values {
  const names = (material.kvxUsed ?? []) as string[];
  const byModel = material[MODEL_FIELDS] as Record<string, Values> | undefined;
  return Object.assign(
    {},
    ...names.map(name => (name === MODEL_FIELDS ? byModel?.[identifier] : { [name]: material[name] })),
  ) as Values;
}

/** On this model the power names the laser, and a knife's passes are counted apart. */
function nameLaser(row: MaterialRow, original: MaterialRow): MaterialRow {
  const watts = original.laserPower?.code;
  const named: MaterialRow = { ...row, laser: watts === undefined ? undefined : `laser_${watts}W` };
  if (original.processingType?.code !== PROCESSING_TYPE.ACTIVE_KNIFE_CUT) return named;
  return { ...named, cut_times: named.repeat ?? 1, repeat: 1 };
}

function processingDataOf(material: Material, request: TransformRequest): Record<string, Values[]> {
  const { identifier, power, deviceMode: processingMode, defaultElementValues, afterExtTransform } = request;
  const filter = {
    identifier,
    processingMode,
    processingTypes: Object.keys(defaultElementValues),
    powers: [power].flat(),
  };
  const rows = new Map<string, MaterialRow[]>();
  for (const original of material.machineParas ?? []) {
    if (!matchesMaterialRow(original, filter)) continue;
    const own = (afterExtTransform?.(original) as MaterialRow | undefined) || original;
    const row = identifier === SEVERAL_LASERS ? nameLaser(own, original) : own;
    const type = String(row.processingType?.code);
    rows.set(type, [...(rows.get(type) ?? []), row]);
  }
  return Object.fromEntries(
    Object.entries(defaultElementValues).flatMap(([type, template]) => {
      const converted = rows.get(type)?.map(row => convertMaterialRow(row, template, identifier));
      // A way of processing without any row can be done, too: only nobody knows how.
      return converted ? [[type, converted.filter(row => Object.keys(template).some(name => name in row))]] : [];
    }),
  );
}

/** Materials in the words of one machine, power and mode. Those that have nothing for it are left out. */
export function transformMaterialData(request: TransformRequest): Material[] {
  return request.materialList.flatMap(material => {
    const processingData = processingDataOf(material, request);
    if (Object.keys(processingData).length === 0) return [];
    const extra = cloneDeep(extraFieldsOf(material, request.identifier));
    const copied = Object.fromEntries(COPIED.map(name => [name, material[name]]));
    return [
      {
        ...copied,
        image: (material.images as string[] | undefined)?.[0],
        power: request.power,
        processingData,
        ...extra,
        kvxUsed: Object.keys(extra),
      },
    ];
  });
}
