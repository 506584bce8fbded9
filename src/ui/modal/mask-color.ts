/** Whether a CSS colour shows nothing at all. */
export function isTransparent(color: string): boolean {
  const text = color.trim().toLowerCase();
  if (text === 'transparent') return true;
  if (/^#[\da-f]{6}00$/.test(text)) return true;
  const alpha = text.match(/^(?:rgba|hsla)\(.*[,/\s]\s*([\d.]+)%?\s*\)$/)?.[1];
  return alpha !== undefined && text.split(/[,/\s]+/).length > 3 && Number(alpha) === 0;
}
