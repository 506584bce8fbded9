const hold = (event: KeyboardEvent) => {
  if (event.isComposing && (event.key === 'Enter' || event.key === 'Escape')) event.stopImmediatePropagation();
};

/**
 * While a word is being put together, Enter takes it and Escape gives it up: no field and no dialog of the page hears of
 * them.
 */
export const leaveKeysToInputMethod = (): void => window.addEventListener('keydown', hold, true);
