import { isEqual } from 'lodash-es';
import { IMAGE_ADJUST_DEFAULTS } from '../../defaults';
import { deepCopy, isPlainRecord } from '../deep-copy';
import type { ElementRecord } from '../record';
import type { EffectStep } from './kernels';

type EffectParams = Record<string, any>;

/** What the image panel sets. */
export interface ProcessAttributes {
  grayValue: number[];
  sharpness: number;
  brightness: number;
  contrast: number;
  saturation: number;
  temperature: number;
  tone: number;
  colorInverted: boolean;
  /** Names of effects, in order. */
  filterList: string[];
  filterAttrsMap: Record<string, EffectParams>;
  currentUrl: string;
}

/** What has to be done anew: the pixels, or the effects that lie over them. */
export type UpdateType = 'imageData' | 'filter';

export const DEFAULT_PROCESS_ATTRIBUTES: ProcessAttributes = {
  grayValue: IMAGE_ADJUST_DEFAULTS.GRAY_VALUE,
  sharpness: IMAGE_ADJUST_DEFAULTS.SHARPNESS,
  brightness: IMAGE_ADJUST_DEFAULTS.BRIGHTNESS,
  contrast: IMAGE_ADJUST_DEFAULTS.CONTRAST,
  saturation: IMAGE_ADJUST_DEFAULTS.SATURATION,
  temperature: IMAGE_ADJUST_DEFAULTS.TEMPERATURE,
  tone: IMAGE_ADJUST_DEFAULTS.TONE,
  colorInverted: IMAGE_ADJUST_DEFAULTS.COLOR_INVERTED,
  filterList: [],
  filterAttrsMap: { emboss: { strength: 5 }, halftone: { radius: 4, angle: 45 } },
  currentUrl: '',
};

/** Parameters that can be set, and the effects that share them. */
export const FILTER_SYNC_CONFIG = [
  { syncProps: ['radius', 'angle'], syncFilters: ['halftone'] },
  { syncProps: ['strength'], syncFilters: ['emboss'] },
];

const NUMBERS = ['sharpness', 'brightness', 'contrast', 'saturation', 'temperature', 'tone'] as const;
const PIXEL_ATTRIBUTES = new Set<string>([...NUMBERS, 'grayValue', 'colorInverted']);
const OVERLAYS = new Set(['dot', 'emboss']);

const typeOf = (effect: string): UpdateType => (OVERLAYS.has(effect) ? 'filter' : 'imageData');

const isValid: Record<string, (value: unknown) => boolean> = {
  grayValue: value => Array.isArray(value) && value.length === 2 && value.every(Number.isFinite),
  colorInverted: value => typeof value === 'boolean',
  filterList: value => Array.isArray(value) && value.every(name => typeof name === 'string'),
  currentUrl: value => typeof value === 'string',
  ...Object.fromEntries(NUMBERS.map(name => [name, Number.isFinite])),
};

/** New parameters of an effect, for all effects that share them. */
function syncFilterProps(
  { filterAttrsMap }: Pick<ProcessAttributes, 'filterAttrsMap'>,
  filterName: string,
  params: EffectParams,
): Record<string, EffectParams> {
  const result: Record<string, EffectParams> = {};
  for (const { syncProps, syncFilters } of FILTER_SYNC_CONFIG) {
    if (!syncFilters.includes(filterName)) continue;
    const current = filterAttrsMap[filterName] ?? {};
    const changed = syncProps.filter(name => name in params && params[name] !== current[name]);
    if (!changed.length) continue;
    const values = Object.fromEntries(changed.map(name => [name, params[name]]));
    for (const filter of syncFilters) result[filter] = { ...filterAttrsMap[filter], ...values };
  }
  return result;
}

function handleFilterAttrsChange(
  target: Pick<ProcessAttributes, 'filterAttrsMap'>,
  map: unknown,
): Pick<ProcessAttributes, 'filterAttrsMap'> | undefined {
  if (!isPlainRecord(map)) return undefined;
  const merged: Record<string, EffectParams> = {};
  for (const [name, params] of Object.entries(map))
    if (isPlainRecord(params) && !isEqual(params, target.filterAttrsMap[name]))
      Object.assign(merged, syncFilterProps(target, name, params));
  return Object.keys(merged).length ? { filterAttrsMap: merged } : undefined;
}

/** The record's values that are valid and new. */
export function pickValidChangedProcessAttrs(
  record: ElementRecord,
  target: ProcessAttributes,
): Partial<ProcessAttributes> {
  const changed: Record<string, unknown> = {};
  for (const [name, check] of Object.entries(isValid))
    if (name in record && check(record[name]) && !isEqual(record[name], target[name as keyof ProcessAttributes]))
      changed[name] = deepCopy(record[name]);
  return Object.assign(changed, handleFilterAttrsChange(target, record.filterAttrsMap));
}

/** What a change asks for, seen from the values before it. */
export function resolveUpdateProcessTypes(attrs: Partial<ProcessAttributes>, target: ProcessAttributes): UpdateType[] {
  const types = new Set<UpdateType>();
  if (Object.keys(attrs).some(name => PIXEL_ATTRIBUTES.has(name))) types.add('imageData');
  if (attrs.filterList) for (const name of [...attrs.filterList, ...target.filterList]) types.add(typeOf(name));
  const [first] = target.filterList;
  const params = first && attrs.filterAttrsMap?.[first];
  if (params && !isEqual(params, target.filterAttrsMap[first])) types.add(typeOf(first));
  return [...types];
}

/** The effects that work on the pixels, and those that lie over the finished picture. */
export function splitEffects({
  filterList,
  filterAttrsMap,
}: ProcessAttributes): [pixels: EffectStep[], over: EffectStep[]] {
  const effects = filterList.map((name): EffectStep =>
    name.startsWith('comic') ? { type: 'comic', params: name } : { type: name, params: filterAttrsMap[name] },
  );
  return [effects.filter(({ type }) => !OVERLAYS.has(type)), effects.filter(({ type }) => OVERLAYS.has(type))];
}

/** They draw lines and dots of so many pixels, which a smaller copy can't show. */
const DRAWING = new Set(['comic', 'sketch', 'halftone', ...OVERLAYS]);

/** Steps that make a copy, smaller by `scale`, look as the whole picture will; nothing where that can't be. */
export function getStepsForCopy(steps: EffectStep[], scale: number): EffectStep[] | undefined {
  if (steps.some(({ type }) => DRAWING.has(type))) return undefined;
  // The blur reaches as far as the root of this value says.
  const { sharpness } = DEFAULT_PROCESS_ATTRIBUTES;
  return steps.map(({ type, params }) =>
    type === 'sharpness'
      ? { type, params: sharpness + ((params as number) - sharpness) * scale ** 2 }
      : { type, params },
  );
}

/** The steps from the picture as loaded to the one that is seen; neutral values need none. */
export function getUpdateImageDataSetting(attributes: ProcessAttributes): EffectStep[] {
  const steps: EffectStep[] = [];
  const add = (type: string, params: unknown) => steps.push({ type, params });
  const levels = [...attributes.grayValue].sort((one, other) => one - other);
  if (!isEqual(levels, [0, 255])) add('grayValue', levels);
  if (attributes.colorInverted) add('colorInverted', true);
  for (const name of NUMBERS) if (attributes[name] !== DEFAULT_PROCESS_ATTRIBUTES[name]) add(name, attributes[name]);
  return [...steps, ...splitEffects(attributes)[0]];
}
