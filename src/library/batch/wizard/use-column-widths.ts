import { computed, ref } from 'vue';

/** Pixels of the column with the rows' numbers, and of the others. */
const USUAL = { numbers: 60, cells: 158 };
const LEAST = { numbers: 60, cells: 110 };

/** How wide the columns of the table are: 0 has the rows' numbers. Their edges can be pulled. */
export function useColumnWidths(count: () => number) {
  const kindOf = (column: number) => (column === 0 ? 'numbers' : 'cells');
  const pulled = ref<number[]>([]);
  const widthOf = (column: number) => pulled.value[column] ?? USUAL[kindOf(column)];

  function resize({ currentTarget, clientX, pointerId }: PointerEvent, column: number): void {
    const edge = currentTarget as HTMLElement;
    const start = widthOf(column) - clientX;
    edge.setPointerCapture(pointerId);
    edge.onpointermove = moved => {
      pulled.value[column] = Math.max(LEAST[kindOf(column)], start + moved.clientX);
    };
    edge.onlostpointercapture = () => (edge.onpointermove = null);
  }

  /** For a grid. */
  const columns = computed(() => Array.from({ length: count() + 1 }, (_, i) => `${widthOf(i)}px`).join(' '));
  return { columns, resize };
}
