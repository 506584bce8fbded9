import { onMounted, type Ref } from 'vue';

const FIELD = 'input:not([type="radio"], [type="checkbox"]), textarea';

/** Whoever opens a form types at once: its first field has the cursor, and what is typed takes the place of its value. */
export const useFirstField = (form: Readonly<Ref<HTMLElement | null>>): void =>
  onMounted(() => {
    const field = form.value?.querySelector<HTMLInputElement | HTMLTextAreaElement>(FIELD);
    field?.focus();
    field?.select();
  });
