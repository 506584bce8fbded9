const languageOf = (tag: string) => tag.trim().toLowerCase().split('-')[0];

/** A drawing may bring its texts in several languages. */
function isUnderstood(element: Element): boolean {
  const languages = element.getAttribute('systemLanguage');
  return languages === null || languages.split(',').map(languageOf).includes(languageOf(navigator.language));
}

/** What is shown of a group: all, or of a `switch` the first part that nothing of other programs is needed for. */
export const shownChildren = (group: Element): Element[] =>
  group.localName === 'switch'
    ? [...group.children].filter(child => !child.hasAttribute('requiredExtensions') && isUnderstood(child)).slice(0, 1)
    : [...group.children];
