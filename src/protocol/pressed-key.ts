const SIGNS: Record<string, string> = {
  BracketLeft: '[',
  BracketRight: ']',
  Equal: '=',
  NumpadAdd: '=',
  Minus: '-',
  NumpadSubtract: '-',
};

/**
 * The letter, digit or sign by which shortcuts know a key, the same whether Shift or ⌥ changes the character or not. What
 * the key cap says counts, wherever the layout puts it; keyboards with other scripts than Latin mean the letter that an
 * English one has there.
 */
export function signOfKey({ key, code = '' }: { key: string; code?: string }): string {
  if (/^[a-z0-9]$/i.test(key)) return key.toLowerCase();
  if (key === '+' || key === '=') return '=';
  // Hebrew keyboards give each bracket where English ones have the other.
  if (key === '-' || (/^[[\]]$/.test(key) && !code.startsWith('Bracket'))) return key;
  const letter = /^(?:Key|Digit|Numpad)([A-Z0-9])$/.exec(code)?.[1];
  return letter?.toLowerCase() ?? SIGNS[code] ?? key.toLowerCase();
}
