/** What a web page in a frame of ours may do: everything but leaving its frame, which would close the whole window. */
export const FOREIGN_PAGE = [
  'allow-scripts',
  'allow-same-origin',
  'allow-forms',
  'allow-modals',
  'allow-downloads',
  'allow-pointer-lock',
  'allow-popups',
  'allow-popups-to-escape-sandbox',
  'allow-storage-access-by-user-activation',
].join(' ');
