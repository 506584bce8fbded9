let entered: { field: EventTarget | null; text: string } | undefined;

const textOf = (field: EventTarget | null) =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement ? field.value : '';

document.addEventListener('focusin', ({ target }) => (entered = { field: target, text: textOf(target) }), true);

/** Whether the field's text is another one than when it got the focus. */
export const isTyping = (field: EventTarget | null): boolean =>
  entered?.field === field && entered.text !== textOf(field);
