import { useResizeObserver } from '@vueuse/core';
import { onMounted, ref } from 'vue';

/** How wide the label may be: it gives way to what else stands in the bar. */
export function useLabelRoom() {
  const NARROWEST = 80;
  const ICON_AND_PADDING = 55;
  const maxWidth = ref(NARROWEST);
  const bar = ref<HTMLElement | null>(null);
  function measure(): void {
    if (!bar.value) return;
    const widthOf = (item: Element) => {
      const { marginLeft, marginRight } = getComputedStyle(item);
      return item.getBoundingClientRect().width + parseFloat(marginLeft) + parseFloat(marginRight);
    };
    const others = [...bar.value.querySelectorAll('.x-form-item:not([data-name="mode"])')];
    const taken = others.reduce((sum, item) => sum + widthOf(item), ICON_AND_PADDING);
    maxWidth.value = Math.max(NARROWEST, bar.value.clientWidth - taken);
  }
  onMounted(() => {
    bar.value = document.getElementById('top-left-teleport');
    measure();
  });
  useResizeObserver(bar, measure);

  return { maxWidth };
}
