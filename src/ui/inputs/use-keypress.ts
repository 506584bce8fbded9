const SEPARATOR = '.';

/** The place in a field where a decimal point was refused, and the digits that were typed behind it. */
interface RefusedPoint {
  field: HTMLInputElement;
  text: string;
  start: number;
  digits: string;
}
let refusedPoint: RefusedPoint | undefined;

/** Three of them are no decimals but thousands, as many languages write them. Whoever reads the field decides. */
function showThousands({ field, text, start, digits }: RefusedPoint): void {
  if (digits.length < 3 || start < text.length || !/^[1-9]\d{0,2}$/.test(text)) return;
  field.setRangeText(SEPARATOR + digits, start, start, 'end');
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/** Refuses the keys that would make a number field hold no number, or more than `digits` decimals. */
export function useKeypress(event: KeyboardEvent, type?: string, digits?: number): void {
  if (type !== 'number' || digits === undefined || digits === null || event.key.length !== 1) return;
  const field = event.target as HTMLInputElement;
  const text = field.value ?? '';
  const start = field.selectionStart ?? text.length;
  const end = field.selectionEnd ?? start;
  const candidate = text.slice(0, start) + event.key + text.slice(end);

  // What follows a refused point are decimals, too: 33.7 must not become 337.
  const isAtPoint = refusedPoint?.field === field && refusedPoint.text === text && refusedPoint.start === start;
  if (refusedPoint && isAtPoint && /\d/.test(event.key)) {
    event.preventDefault();
    refusedPoint.digits += event.key;
    return showThousands(refusedPoint);
  }
  refusedPoint = undefined;

  const parts = candidate.split(SEPARATOR);
  const decimals = Math.trunc(Math.abs(digits));
  if (decimals === 0 && text.includes(SEPARATOR)) return;
  const refused = parts.length > 2 || (parts.length === 2 && (decimals === 0 || parts[1].length > decimals));
  if (!refused) return;
  event.preventDefault();
  if (event.key === SEPARATOR && decimals === 0) refusedPoint = { field, text, start, digits: '' };
}
