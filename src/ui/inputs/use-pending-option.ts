import { nextTick, ref } from 'vue';
import type { Ref } from 'vue';
import { leaveSelect, type SelectInstance } from './leave-select';
import type { PendingListeners } from './types';

interface PendingSelect extends SelectInstance {
  menuRef?: { getPendingTmNode?(): { key: string | number; rawNode: { value?: unknown } } | null } | null;
}

/** Follows the option that is pending in a select's open menu and reports it with the control's props. */
export function usePendingOption(
  select: Ref<PendingSelect | null>,
  listeners: () => PendingListeners | undefined,
  current: () => { value: unknown; props: Record<string, unknown> },
) {
  const pendingKey = ref<string | number | null>(null);
  let open = false;

  function reportPointer(isLeave: boolean): void {
    pendingKey.value = null;
    listeners()?.onMouseEvent?.({ isLeave, ...current() });
  }

  function readPending(event?: Event): void {
    event?.stopPropagation();
    void nextTick(() => {
      const pending = select.value?.menuRef?.getPendingTmNode?.();
      if (!open || !pending || pending.key === pendingKey.value) return;
      pendingKey.value = pending.key;
      listeners()?.onNodePendChange?.({ value: pending.rawNode.value, props: current().props });
    });
  }

  function onUpdateShow(show: boolean): void {
    open = show;
    if (!show) void leaveSelect(select.value);
    void nextTick(() => reportPointer(!show));
  }

  function onKeydown(event: KeyboardEvent): void {
    if (open && (event.key === 'ArrowUp' || event.key === 'ArrowDown')) readPending(event);
  }

  const menuListeners = {
    onMouseenter: () => reportPointer(false),
    onMouseleave: () => reportPointer(true),
    onMousemove: readPending,
  };

  return { pendingKey, menuListeners, onUpdateShow, onKeydown, onScroll: readPending };
}
