import type { TabRecord } from './tab-record';

const KEY = 'openTabs';

interface KeptTabs {
  tabs: TabRecord[];
  currentId: string;
}

/**
 * The open tabs for the case that this page is loaded again while its projects live on. The browser keeps them as
 * long as the window is open, so the next start begins without them.
 */
export const keptTabs = {
  read(): KeptTabs | undefined {
    try {
      const kept = JSON.parse(sessionStorage.getItem(KEY) ?? 'null') as KeptTabs | null;
      return kept && Array.isArray(kept.tabs) ? kept : undefined;
    } catch {
      return undefined;
    }
  },
  write({ tabs, currentId }: KeptTabs): void {
    const keep = (kept: TabRecord[]) => sessionStorage.setItem(KEY, JSON.stringify({ tabs: kept, currentId }));
    try {
      keep(tabs);
    } catch {
      // A picture that came with a tab may take more room than there is, and its view has probably read it.
      keep(tabs.map(tab => ({ ...tab, payload: undefined })));
    }
  },
};
