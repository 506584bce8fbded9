import { computed, nextTick, onMounted, ref, type Ref } from 'vue';
import type { ChoiceOption } from '../inputs/types';

/** So many tabs fit into a row. */
const FITTING = 3;

interface Tabs {
  options: readonly ChoiceOption[];
  chosen: unknown;
  /** Other buttons share the row, however many there are. */
  mayScroll: boolean;
}

/** A row of tabs that scrolls to its end and back when there are more than fit. */
export function useScrollingTabs(row: Readonly<Ref<HTMLElement | null>>, tabs: () => Tabs) {
  const isAtEnd = ref(false);
  const scrolls = computed(() => tabs().mayScroll && tabs().options.length > FITTING);
  const isLast = (value: unknown) => tabs().options.at(-1)?.value === value;

  function scroll(toEnd: boolean, behavior: ScrollBehavior = 'smooth'): void {
    isAtEnd.value = toEnd;
    row.value?.scrollTo?.({ left: toEnd ? row.value.scrollWidth : 0, behavior });
  }

  /** The keys and the wheel scroll too. */
  function readPlace(): void {
    const { scrollLeft = 0, clientWidth = 0, scrollWidth = 0 } = row.value ?? {};
    isAtEnd.value = scrollWidth > clientWidth && scrollLeft + clientWidth > scrollWidth - 2;
  }

  /** The last tab shows only a part of itself before it is chosen. */
  function showChosen({ value }: ChoiceOption): void {
    if (scrolls.value && isLast(value)) scroll(true);
  }

  onMounted(async () => {
    const { options, chosen } = tabs();
    const index = options.findIndex(({ value }) => value === chosen);
    if (!scrolls.value || index < FITTING) return;
    await nextTick();
    if (isLast(chosen)) scroll(true, 'instant');
    else row.value?.scrollTo?.({ left: (row.value.clientWidth / FITTING) * (index - 1), behavior: 'instant' });
  });

  return {
    scrolls,
    isAtEnd,
    tabWidth: computed(() => `${100 / (scrolls.value ? FITTING : tabs().options.length)}%`),
    scroll,
    readPlace,
    showChosen,
  };
}
