import { deviceValues, elementValues } from '@/project/device-values';
import { translate } from '@/texts';
import { builtInFields } from '../fields/built-in-fields';
import { machine } from '../machine';
import { stepsOf } from '../matrix/matrix-cells';
import { hasOnePass } from '../parameters/parameter-ranges';

const PARAMETERS = ['power', 'speed', 'repeat', 'density'] as const;
export type Parameter = (typeof PARAMETERS)[number];

/** What steps over the columns of a test grid, or over its rows. */
export interface Axis {
  name: Parameter;
  from: number;
  to: number;
  count: number;
}

/** The selected shape has these, and its machine can vary them. */
export const knownParameters = (): Parameter[] =>
  PARAMETERS.filter(
    name => typeof elementValues[name] === 'number' && !(name === 'repeat' && hasOnePass(deviceValues.mode)),
  );

/** A square that asks for more than the machine can do would burn like its neighbour, and its label would lie. */
export function limitsOf(name: Parameter): { min: number; max: number } {
  const scope = name === 'speed' ? machine.ext?.getSpeedScope(deviceValues, elementValues) : undefined;
  const { min = 1, max = 100 }: { min?: number; max?: number } = { ...builtInFields[name].widgetAttrs, ...scope };
  return { min, max };
}

/** Around what the shape has now. */
export function axisFor(name: Parameter, count: number): Axis {
  const { min, max } = limitsOf(name);
  const value = elementValues[name] as number;
  return { name, from: Math.max(min, Math.round(value / 2)), to: Math.min(max, Math.round(value * 1.5)), count };
}

export function valuesOf({ from, to, count }: Axis): number[] {
  const values = stepsOf(count, Math.max(from, to), Math.min(from, to));
  return from > to ? values.reverse() : values;
}

/** With its unit, as it is engraved beside the grid. */
export function labelOf(name: Parameter): string {
  const { label, unitExtra = '' } = builtInFields[name] as { label?: string; unitExtra?: string };
  return `${translate(label ?? name)} ${unitExtra}`.trim();
}
