// @vitest-environment happy-dom
import { host } from '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { useDisplayStore } from '@/project/stores/display-store';
import { useImportStore } from '@/project/stores/import-store';
import { openEditor } from '@/project/testing/open-editor';
import { openTab } from './open-tab';

vi.mock('@/project/open/open-tab-project', () => ({ setupPageLoaded: async () => undefined }));

it('lists the fonts also in a tab whose picture can’t be downloaded', async () => {
  await openEditor();
  // Idle work runs from a plain timer here, so the test needn't wait for an idle browser.
  vi.stubGlobal('requestIdleCallback', (callback: () => void) => void setTimeout(callback));
  vi.stubGlobal('cancelIdleCallback', () => undefined);
  const importImage = { url: 'https://elsewhere.example/a.png' };
  // Only the question about the tab gets an answer, one with a picture to import.
  host.answer = event => (event === 'GetTabInfo' ? { id: 'tab', payload: { importImage } } : undefined);
  const list = vi.spyOn(useDisplayStore(), 'listDisplayFonts').mockResolvedValue();
  await openTab();
  // The fonts may be listed after openTab has settled, hence the waiting.
  await vi.waitFor(() => expect(list).toHaveBeenCalled());
  // Shows that the download did fail, so the fonts were listed despite it.
  expect(useImportStore().materialDownloadStatus).toBe('failed');
});
