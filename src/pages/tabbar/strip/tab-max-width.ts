/** Home and the plus sign keep their place beside the tabs. */
const FIXED = 80;

export const tabMaxWidth = (stripWidth: number, tabs: number): number =>
  tabs > 0 ? Math.max(0, (stripWidth - FIXED) / tabs) : FIXED;
