const isOn = globalThis.localStorage?.getItem('debugMockupData') === 'true';
if (isOn) console.log('[ Mockup Data ] debug mode enabled');

/** Silent, unless the page's storage asks for it. */
export const debug = (...words: unknown[]): void => {
  if (isOn) console.log('[ Mockup Data ]', ...words);
};
