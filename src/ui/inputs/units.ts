/** Rounds half away from zero; without `digits` only the noise of binary fractions goes. */
export function roundTo(value: number, digits?: number): number {
  if (!Number.isFinite(value)) return value;
  if (digits === undefined) return Number(value.toPrecision(12));
  const factor = 10 ** digits;
  const rounded = (Math.sign(value) * Math.round(Math.abs(value) * factor * (1 + Number.EPSILON))) / factor;
  return rounded || 0;
}

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i;
const WITH_COMMA = /^([^.,]*),([^.,]*)$/;
const MAYBE_THOUSANDS = /^[+-]?[1-9]\d{0,2},\d{3}$/;

/** In some languages 3,175 is a bit more than three. In others it may be thousands, also for who reads a foreign one. */
const isAmbiguous = (text: string): boolean =>
  MAYBE_THOUSANDS.test(text) && !(0.5).toLocaleString(document.documentElement.lang || 'en').includes(',');

/** The number that was typed, with a decimal comma too: null for nothing, NaN for what is no number. */
export function readNumber(typed: string): number | null {
  const text = typed.normalize('NFKC').trim();
  if (text === '') return null;
  const plain = isAmbiguous(text) ? text : text.replace(WITH_COMMA, '$1.$2');
  const number = DECIMAL.test(plain) ? Number(plain) : NaN;
  return Number.isFinite(number) ? number : NaN;
}

/** Numbers in groups of three digits, as languages write them. */
const GROUPED = /^[+-]?[1-9]\d{0,2}([.,'’ ])\d{3}(?:\1\d{3})*$/;

/**
 * The same for a field without decimals, where three digits behind a point can only be thousands: a speed of "4.000" must
 * not become 4. NaN when that is more than the field takes, since then something else was meant.
 */
export function readWholeNumber(typed: string, most = Infinity): number | null {
  const text = typed.normalize('NFKC').trim();
  if (!GROUPED.test(text)) return readNumber(text);
  const number = Number(text.replace(/[.,'’ ]/g, ''));
  return Math.abs(number) <= most ? number : NaN;
}

/** Millimetres in each unit of length that may be typed. */
const LENGTHS: Record<string, number | undefined> = { mm: 1, cm: 10, in: 25.4, inch: 25.4, '"': 25.4 };

/** The number that `read` finds in "33 mm" or "1 in", in the field's own unit. */
export function readWithUnit(
  typed: string,
  own: string,
  read: (number: string) => number | null = readNumber,
): number | null {
  const text = typed.normalize('NFKC').trim();
  if (own && text.endsWith(own)) return read(text.slice(0, -own.length));
  const unit = /(?:[a-z]+|")$/i.exec(text)?.[0] ?? '';
  const [from, to] = [LENGTHS[unit.toLowerCase()], LENGTHS[own]];
  if (!from || !to) return read(text);
  const number = read(text.slice(0, -unit.length));
  return number && roundTo((number * from) / to);
}

export interface UnitProps {
  /** Display units in one stored unit. */
  scale?: number;
  fractionDigits?: number;
}

export const toDisplay = (stored: number, { scale, fractionDigits }: UnitProps) =>
  roundTo(stored * (scale || 1), fractionDigits);

export const toStored = (shown: number, { scale }: UnitProps) => shown / (scale || 1);
