import { clamp } from 'lodash-es';
import { activeBlockOf, type ElementParameters } from '@/protocol/element-parameters';
import { PROCESSING_MODE } from '@/protocol/processing';
import type { Scope, Values } from '@/project/device-extension';

export interface RangeRule {
  parameter: string;
  /** Without one the rule doesn't apply. */
  scope?: (deviceValues: Values, elementValues: Values) => Scope;
  validate?: (value: number) => number;
  /** Not all blocks have it. */
  isOptional?: boolean;
}

/** What is no number counts as missing. */
const toNumber = (value: unknown): number => {
  const number = Number(value ?? 1);
  return Number.isNaN(number) ? 1 : number;
};

function fit(value: number, { min = 1, max }: Scope): number {
  return max === undefined ? Math.max(value, min) : clamp(value, Math.min(min, max), max);
}

/** Brings the parameters of the element's present processing type into what the machine can do. */
export function updateParameterRanges(deviceValues: Values, element: ElementParameters, rules: RangeRule[]): void {
  const { processingType } = element;
  const blocks = Object.values(element.data[processingType]?.parameter ?? {}).filter(Boolean) as Values[];
  for (const { parameter, scope: readScope, validate, isOptional } of rules) {
    const scope = readScope?.(deviceValues, { processingType });
    if (!scope) continue;
    const isOpen = Object.keys(scope).length === 0;
    if (isOpen && !validate) continue;
    const toFitting = (given: unknown): number => {
      const value = isOpen ? toNumber(given) : fit(toNumber(given), scope);
      return validate ? validate(value) : value;
    };
    for (const block of blocks) {
      const value: unknown = block[parameter];
      if (isOptional && (value ?? undefined) === undefined) continue;
      block[parameter] = Array.isArray(value) ? value.map(toFitting) : toFitting(value);
    }
  }
}

/** A conveyor can't go back over the material. */
export const hasOnePass = (mode: unknown): boolean => mode === PROCESSING_MODE.LASER_CONVEYOR_FEEDER;

export function resetLaserConveyorFeederRepeat({ mode }: Values, { data }: ElementParameters): void {
  if (hasOnePass(mode)) for (const record of Object.values(data)) Object.assign(activeBlockOf(record), { repeat: 1 });
}
