const SEPARATOR = '.';

/** Refuses the keys that would make a number field hold no number, or more than `digits` decimals. */
export function useKeypress(event: KeyboardEvent, type?: string, digits?: number): void {
  if (type !== 'number' || digits === undefined || digits === null || event.key.length !== 1) return;
  const field = event.target as HTMLInputElement;
  const text = field.value ?? '';
  const start = field.selectionStart ?? text.length;
  const end = field.selectionEnd ?? start;
  const candidate = text.slice(0, start) + event.key + text.slice(end);

  const parts = candidate.split(SEPARATOR);
  const decimals = Math.trunc(Math.abs(digits));
  const refused =
    candidate === SEPARATOR ||
    parts.length > 2 ||
    (parts.length === 2 && (decimals === 0 || parts[1].length > decimals));
  if (refused) event.preventDefault();
}
