/**
 * What a web page in a frame of ours may do: everything but leaving its frame, which would close the whole window, and
 * asking in the browser's own dialogs, which would cover the whole window, also the buttons that stop a machine.
 */
export const FOREIGN_PAGE = [
  'allow-scripts',
  'allow-same-origin',
  'allow-forms',
  'allow-downloads',
  'allow-pointer-lock',
  'allow-popups',
  'allow-popups-to-escape-sandbox',
  'allow-storage-access-by-user-activation',
].join(' ');
