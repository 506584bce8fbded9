/** Units of length and pressure, and what drawings from outside measure in. */

export const UNIT_TYPE = {
  MM: 'mm',
  IN: 'in',
} as const;
export type UNIT_TYPE = (typeof UNIT_TYPE)[keyof typeof UNIT_TYPE];

export const UNIT_PRESS_TYPE = {
  KPA: 'kPa',
  PSI: 'psi',
  BAR: 'bar',
} as const;
export type UNIT_PRESS_TYPE = (typeof UNIT_PRESS_TYPE)[keyof typeof UNIT_PRESS_TYPE];

export const UNIT_FRACTION_DIGITS = { MM: 2, IN: 3 } as const;
export const UNIT_STEP = { MM: 1, IN: 0.04 } as const;
export const INCH_PER_MM = 0.0393700787;

export interface UnitData {
  current: UNIT_TYPE;
  /** Shown value = millimetres * scale. */
  scale: number;
  fractionDigits: number;
  step: number;
}

export function getUnitData(unit: UNIT_TYPE): UnitData;
export function getUnitData(unit: string | null | undefined): UnitData | undefined;
export function getUnitData(unit: string | null | undefined): UnitData | undefined {
  if (unit === UNIT_TYPE.MM)
    return { current: unit, scale: 1, fractionDigits: UNIT_FRACTION_DIGITS.MM, step: UNIT_STEP.MM };
  if (unit === UNIT_TYPE.IN)
    return { current: unit, scale: INCH_PER_MM, fractionDigits: UNIT_FRACTION_DIGITS.IN, step: UNIT_STEP.IN };
  return undefined;
}

const PX = 25.4 / 72;
/** By the number that `SVGLength` has for it: unknown, a plain number, %, em, ex, px, cm, mm, in, pt, pc. */
const SVG_LENGTH_SCALES = [1, PX, PX, PX, PX, PX, 10, 1, 25.4, 0.352778, 4.23333];

/** Millimetres in one unit of an SVG length type. */
export function getUnitScaleBySVGLengthType(type: number): number {
  return SVG_LENGTH_SCALES[type] ?? SVG_LENGTH_SCALES[0];
}

/** By the number that `$INSUNITS` has for it: none, inch, foot, mile, mm, cm, m, km, and so on up to the parsec and the feet of surveyors. */
const DXF_UNIT_SCALES = [
  1, 25.4, 304.8, 1609344, 1, 10, 1000, 1e6, 2.54e-5, 0.0254, 914.4, 1e-7, 1e-6, 0.001, 100, 1e4, 1e5, 1e12, 1.496e14,
  9.4607e18, 3.0857e19, 304.80061, 25.400051, 914.40183, 1609347.2,
];

/** Millimetres in one drawing unit of a DXF file. */
export function getUnitScaleByDxfUnit(unit: number): number {
  return DXF_UNIT_SCALES[unit] ?? DXF_UNIT_SCALES[0];
}
