/** Enter and the space bar press a tab as a click does. */
function press(event: KeyboardEvent): void {
  if (event.key !== 'Enter' && event.key !== ' ') return;
  event.preventDefault();
  (event.currentTarget as HTMLElement).click();
}

/** What a tab needs besides its click for whoever uses only the keyboard. */
export const tabKeys = (isSelected: boolean, isDisabled = false) => ({
  role: 'tab',
  tabindex: isDisabled ? -1 : 0,
  'aria-selected': isSelected,
  onKeydown: press,
});
