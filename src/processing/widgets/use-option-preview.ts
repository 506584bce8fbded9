import { debounce } from 'lodash-es';
import { h, nextTick, onBeforeUnmount, ref, shallowRef, type VNode } from 'vue';

const REST = 300;
const MARGIN = 12;

/** A card beside an open menu that shows the option under the pointer. */
export function useOptionPreview<Option extends object>(
  hasPreview: (option: Option) => boolean,
  { width = 256, gap = 4, placement = 'left' }: { width?: number; gap?: number; placement?: 'left' | 'right' } = {},
) {
  const preview = shallowRef<Option>();
  const place = ref<Record<string, string>>({});
  const card = ref<HTMLElement | null>(null);
  const menuClass = `options-${crypto.randomUUID()}`;

  /** On the wished side where there is room, and never past the end of the page. */
  function arrange(): void {
    const menu = document.querySelector(`.${menuClass}`)?.getBoundingClientRect();
    if (!menu) return;
    const left = menu.left - gap - width;
    const right = menu.right + gap;
    const prefersLeft = placement === 'left' ? left >= 0 : right + width > innerWidth;
    const height = card.value?.offsetHeight ?? 0;
    const top = menu.top + height > innerHeight - MARGIN ? Math.max(0, menu.bottom - height) : menu.top;
    place.value = { width: `${width}px`, left: `${prefersLeft ? left : right}px`, top: `${top}px` };
  }
  const show = debounce(async (option?: Option) => {
    preview.value = option && hasPreview(option) ? option : undefined;
    if (!preview.value) return;
    await nextTick();
    arrange();
  }, REST);
  const clear = () => {
    show.cancel();
    preview.value = undefined;
  };
  onBeforeUnmount(clear);

  const follow = (node: VNode, option: Option): VNode =>
    h('div', { onMouseenter: () => void show(option), onMouseleave: () => void show() }, [node]);
  return { preview, place, card, menuClass, clear, follow };
}
