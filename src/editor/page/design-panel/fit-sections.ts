/** What a divider and its margins take. */
const DIVIDER = 17;
const MORE_BUTTON = 80;

/** How many sections fit beside the "More" button. A small last one may use the button's own room. */
export function countFitting(sections: readonly number[], panelWidth: number): number {
  const widths = sections.map((width, index) => width + (index && width ? DIVIDER : 0));
  let sum = 0;
  const cut = widths.findIndex(width => (sum += width) >= panelWidth - MORE_BUTTON);
  if (cut < 0) return widths.length;
  const isSmallLast = cut === widths.length - 1 && widths.at(-1)! <= MORE_BUTTON;
  return isSmallLast ? widths.length : cut;
}
