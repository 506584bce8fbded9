import type { DesignSection } from './sections';

/** What a divider and its margins take. */
const DIVIDER = 17;
const MORE_BUTTON = 80;

/** Before a whole section goes, the buttons move closer, and then their names go if that is enough. */
const LOOKS = [[], ['is-close'], ['is-close', 'is-nameless']];
const LOOK_OF_OVERFLOW = ['is-close'];

/** In a narrow window the others give way first. */
const isKeptInSight = ({ id }: DesignSection) => ['positionAndSize', 'align', 'text', 'relief'].includes(id);

export const elementsOfSections = (row: HTMLElement): HTMLElement[] => [
  ...row.querySelectorAll<HTMLElement>('.design-panel__section'),
];

/** Parts the sections, which all stand in the row, into those that stay there and those that it has no room for. */
export function splitToFit(
  row: HTMLElement,
  sections: readonly DesignSection[],
): { fitting: DesignSection[]; hidden: DesignSection[] } {
  const { clientWidth } = row;
  const elements = elementsOfSections(row);
  const measure = () => sections.map((section, index) => ({ section, width: elements[index]?.offsetWidth ?? 0 }));
  const count = (measured: ReturnType<typeof measure>) =>
    countFitting(
      measured.map(({ width }) => width),
      clientWidth,
    );
  const fitsWith = (look: readonly string[]) => {
    row.classList.remove('is-close', 'is-nameless');
    row.classList.add(...look);
    return count(measure()) === sections.length;
  };
  if (LOOKS.some(fitsWith) || fitsWith(LOOK_OF_OVERFLOW)) return { fitting: [...sections], hidden: [] };
  const measured = measure().sort(
    (one, other) => Number(isKeptInSight(other.section)) - Number(isKeptInSight(one.section)),
  );
  const ranked = measured.map(({ section }) => section);
  return { fitting: ranked.slice(0, count(measured)), hidden: ranked.slice(count(measured)) };
}

/** How many sections fit beside the "More" button. A small last one may use the button's own room. */
export function countFitting(sections: readonly number[], panelWidth: number): number {
  const widths = sections.map((width, index) => width + (index && width ? DIVIDER : 0));
  let sum = 0;
  const cut = widths.findIndex(width => (sum += width) >= panelWidth - MORE_BUTTON);
  if (cut < 0) return widths.length;
  const isSmallLast = cut === widths.length - 1 && widths.at(-1)! <= MORE_BUTTON;
  return isSmallLast ? widths.length : cut;
}
