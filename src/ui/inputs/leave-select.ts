import { nextTick } from 'vue';

export interface SelectInstance {
  $el: Element;
  blur(): void;
}

/** The editor's keys work again as soon as a list has closed; in a dialog the keyboard goes on from there. */
export async function leaveSelect(select: SelectInstance | null): Promise<void> {
  await nextTick();
  if (!select?.$el.closest('.kvx-modal[tabindex]')) select?.blur();
}
