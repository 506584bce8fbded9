import { deepCopy } from '@/canvas/model/deep-copy';
import { MaterialType } from '@/protocol/processing';
import type { Values } from '@/project/device-extension';

/** How an element is processed in one way, e.g. cut, and where these values come from. */
export interface TypeParameters {
  /** "customize", "official", or the id of a saved scheme or of a material's own row. */
  materialType: string | number;
  planType: string;
  parameter: { customize?: Values; official?: Values };
}

export type ElementParameters = {
  isFill: boolean;
  type: string;
  processingType: string;
  processHead?: string;
  /** By processing type; every type that the element may take has its own. */
  data: Record<string, TypeParameters>;
  processIgnore: boolean;
};

export type LiveCanvasParameters = {
  mode: string;
  /** The device values: what holds for the whole canvas. */
  data: Values;
  displays: Record<string, ElementParameters>;
};

/** A canvas as project files hold it. */
export type StoredCanvasParameters = {
  mode: string;
  data: Record<string, Values>;
  displays: Map<string, ElementParameters>;
};

/** What of an element on the canvas decides about its parameters. */
export interface ElementSummary {
  id: string;
  type: string;
  isFill?: boolean;
  sourceId?: string;
  isCompoundPath?: boolean;
}

/** How an element shows on the canvas the way in which it is processed. */
export interface DisplayConfig {
  isFill?: boolean;
  lineColor?: number;
  fillColor?: number;
}

/** Default parameters by processing type. */
export type ElementDefaults = Record<string, Values>;

/** Device values that stay when a canvas changes its mode or machine. */
export const MATERIAL_DEVICE_KEYS = ['material', 'thickness', 'perimeter', 'diameter', 'fanGear', 'purifierGear'];

/** Any material type but "official" means the user's own block; so does a recommendation that has not come yet. */
export const blockNameOf = (record?: TypeParameters): 'official' | 'customize' =>
  record?.materialType === MaterialType.OFFICIAL && record.parameter?.official ? 'official' : 'customize';

export const activeBlockOf = (record?: TypeParameters): Values => record?.parameter?.[blockNameOf(record)] ?? {};

/** An element's present parameters as one record, as panels show them. */
export function shownValuesOf(element?: ElementParameters): Values {
  if (!element) return {};
  const { processIgnore, processingType, data } = element;
  const record = data[processingType];
  const { materialType = '', planType = '' } = record ?? {};
  const values: Values = { processIgnore, processingType, materialType, planType, ...activeBlockOf(record) };
  if (values.bitmapMode === 'Grayscale') values.bitmapMode = 'grayscale';
  return values;
}

export const imageTypeOf = (elementType?: string): 'BITMAP' | 'VECTOR' =>
  elementType === 'BITMAP' ? 'BITMAP' : 'VECTOR';

/** The fields of `values` that the defaults know. */
export const pickKnown = (values: Values | undefined, defaults: Values | undefined): Values =>
  Object.fromEntries(
    Object.keys(defaults ?? {}).flatMap(name =>
      values && Object.hasOwn(values, name) ? [[name, deepCopy(values[name])]] : [],
    ),
  );

/** Rounded to one decimal place. */
export const toTenths = (value: number): number => Math.floor(value * 10 + 0.5) / 10;
