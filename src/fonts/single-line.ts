export const SpecifiedSingleLineFonts = ['Hoarsely Single Line', 'Feasibly Single Line'];

/** Whether a font draws strokes instead of closed outlines, told by its name. */
export function isSingleLineFont(family = '', subfamily = ''): boolean {
  return /[Ss]ingle ?[Ll]ine/.test(subfamily.trim()) || SpecifiedSingleLineFonts.includes(family.trim());
}
