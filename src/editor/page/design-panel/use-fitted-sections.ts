import { debounce } from 'lodash-es';
import { nextTick, onActivated, onDeactivated, shallowRef, type Ref } from 'vue';
import { elementsOfSections, splitToFit } from './fit-sections';
import type { DesignSection } from './sections';
import { watchWidths } from './watch-widths';

const RESIZE_PAUSE = 100;

interface Row {
  wanted(): DesignSection[];
  /** Nothing is selected: the row stays as it is. */
  isIdle(): boolean;
  /** Others stand in the row for now, which always fit. */
  isReplaced(): boolean;
}

/** What stands in the row, and what it has no room for. */
export function useFittedSections(row: Ref<HTMLElement | null>, { wanted, isIdle, isReplaced }: Row) {
  let all = wanted();
  const inRow = shallowRef(all);
  const overflow = shallowRef<DesignSection[]>([]);

  async function layOut(): Promise<void> {
    if (isIdle()) overflow.value = [];
    else inRow.value = all = wanted();
    await nextTick();
    fit();
  }

  function fit(): void {
    // What has gone can't be measured any more: the row is fitted once for each time that it is filled.
    const isFilled = inRow.value === all;
    if (!row.value?.isConnected || !isFilled || isReplaced() || isIdle()) return;
    const { fitting, hidden } = splitToFit(row.value, all);
    widths.note(elementsOfSections(row.value));
    overflow.value = hidden;
    if (hidden.length) inRow.value = fitting;
  }

  const layOutSoon = debounce(() => void layOut(), RESIZE_PAUSE);
  /** Some sections are fetched when they are first shown, and have their width only then. */
  const widths = watchWidths(layOutSoon);
  onActivated(() => {
    fit();
    window.addEventListener('resize', layOutSoon);
  });
  onDeactivated(() => {
    window.removeEventListener('resize', layOutSoon);
    widths.stop();
    layOutSoon.cancel();
  });

  return { inRow, overflow, layOut };
}
