import { clamp } from 'lodash-es';
import { PROCESSING_MODE } from '@/protocol/processing';
import type { Scope, Values } from '@/project/device-extension';
import type { ElementParameters } from './records';

export interface RangeRule {
  parameter: string;
  /** Without one the rule doesn't apply. */
  scope?: (deviceValues: Values, elementValues: Values) => Scope;
  validate?: (value: number) => number;
}

function fit(value: number, { min = 1, max }: Scope): number {
  return max === undefined ? Math.max(value, min) : clamp(value, Math.min(min, max), max);
}

/** Brings the parameters of the element's present processing type into what the machine can do. */
export function updateParameterRanges(deviceValues: Values, element: ElementParameters, rules: RangeRule[]): void {
  const { processingType } = element;
  const blocks = Object.values(element.data[processingType]?.parameter ?? {}).filter(Boolean) as Values[];
  for (const { parameter, scope: readScope, validate } of rules) {
    const scope = readScope?.(deviceValues, { processingType });
    if (!scope) continue;
    const isOpen = Object.keys(scope).length === 0;
    if (isOpen && !validate) continue;
    for (const block of blocks) {
      const value = Number(block[parameter] ?? 1);
      const fitting = isOpen ? value : fit(value, scope);
      block[parameter] = validate ? validate(fitting) : fitting;
    }
  }
}

/** A conveyor can't go back over the material: one pass is all. */
export function resetLaserConveyorFeederRepeat({ mode }: Values, { processingType, data }: ElementParameters): void {
  if (mode !== PROCESSING_MODE.LASER_CONVEYOR_FEEDER) return;
  for (const block of Object.values(data[processingType]?.parameter ?? {})) if (block) block.repeat = 1;
}
