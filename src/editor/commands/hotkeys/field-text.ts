/** The field that was typed in last, and its text before that. */
let typed: { field: EventTarget | null; text: string } | undefined;

const textOf = (field: EventTarget | null) =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement ? field.value : '';

document.addEventListener('focusin', () => (typed = undefined), true);
// A field may have the focus already when it gets the text that holds now.
document.addEventListener('beforeinput', ({ target }) => (typed ??= { field: target, text: textOf(target) }), true);

/** Whether the user has given the field another text since it got the focus. */
export const isTyping = (field: EventTarget | null): boolean => typed?.field === field && typed.text !== textOf(field);
