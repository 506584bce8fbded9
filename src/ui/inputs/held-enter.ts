const hold = (event: KeyboardEvent) => {
  if (!event.repeat || event.key !== 'Enter') return;
  if (event.target instanceof HTMLElement && (event.target.isContentEditable || event.target.matches('textarea')))
    return;
  event.preventDefault();
  event.stopImmediatePropagation();
};

/**
 * Enter presses once, however long it is held: otherwise it answers the question that it has opened, before anybody has read
 * that. Only lines of a text repeat.
 */
export const pressOnceWithEnter = (): void => window.addEventListener('keydown', hold, true);
