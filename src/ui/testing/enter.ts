import { nextTick } from 'vue';

/** Writes into a field, and leaves it. */
export async function enter(field: HTMLInputElement, text: string): Promise<void> {
  field.focus();
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await nextTick();
  field.blur();
  await nextTick();
  await nextTick();
}
