import { shallowRef } from 'vue';

export type Translate = (key: string, values?: Record<string, unknown>) => string;

const current = shallowRef<Translate>(key => key);

/** The message provider hands over the page's translation function; until then a key stands for itself. */
export function setTranslate(translate: Translate): void {
  current.value = translate;
}

export const t: Translate = (key, values) => (values ? current.value(key, values) : current.value(key));

/** A label with a "." in it is a text key, any other is the text itself. */
export function labelText(label: unknown): string {
  if (label === null || label === undefined) return '';
  const text = String(label);
  return text.includes('.') ? t(text) : text;
}
