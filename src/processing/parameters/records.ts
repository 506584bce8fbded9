import { deepCopy, isPlainRecord } from '@/canvas/model/deep-copy';
import { valuesInForce, type ElementParameters } from '@/protocol/element-parameters';
import { isNumeric } from '@/protocol/param-scheme';
import type { Values } from '@/project/device-extension';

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
  /** Several that have become this one. */
  madeOf?: string[];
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

/** An element's present parameters as one record, as panels show them. */
export function shownValuesOf(element?: ElementParameters): Values {
  if (!element) return {};
  const { processIgnore, processingType, data } = element;
  const { materialType = '', planType = '' } = data[processingType] ?? {};
  return { processIgnore, processingType, materialType, planType, ...valuesInForce(element) };
}

export type ImageType = 'BITMAP' | 'VECTOR';

export const imageTypeOf = (elementType?: string): ImageType => (elementType === 'BITMAP' ? 'BITMAP' : 'VECTOR');

/** The fields of `values` that the defaults know. */
export const pickKnown = (values: Values | undefined, defaults: Values | undefined): Values =>
  Object.fromEntries(
    Object.keys(defaults ?? {}).flatMap(name =>
      values && Object.hasOwn(values, name) ? [[name, deepCopy(values[name])]] : [],
    ),
  );

function isUsable(value: unknown, example: unknown): boolean {
  if (Array.isArray(example))
    return Array.isArray(value) && example.every((part, at) => isUsable((value as unknown[])[at], part));
  return typeof example !== 'number' || isNumeric(value);
}

/** What comes from a file may be anything: where numbers belong, nothing else is taken. */
export const pickUsable = (values: unknown, defaults: Values = {}): Values =>
  Object.fromEntries(
    Object.entries(isPlainRecord(values) ? values : {}).filter(([name, value]) => isUsable(value, defaults[name])),
  );

/** Rounded to one decimal place. */
export const toTenths = (value: number): number => Math.floor(value * 10 + 0.5) / 10;
