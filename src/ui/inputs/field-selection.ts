/**
 * A press on the library's checkbox prevents the next selection, whenever that begins: "Select all" in the field after it.
 * It only means the label's text, which nobody can select here anyway.
 */
export const letFieldsSelect = (): void => document.addEventListener('selectstart', event => event.stopPropagation());
