import { useEmbedPageStore, useImportStore, useProjectStore } from '@/editor/project';
import { COMMON_VIEW_EVENT, generatorUrlToFile, postMessageToMain } from '@/pages/shared';

const starts: Record<string, (value: any) => unknown> = {
  openVivra: (isWanted: boolean) => isWanted && useEmbedPageStore().openVivraPage(),
  async importImage({ url, source, traceInfo = {} }) {
    const file = await generatorUrlToFile(url);
    await useImportStore().openImage({ file, resourceOrigin: source, traceInfo, source });
  },
};

/** Does what the tab was opened for, once its project is there. */
export async function startTab(): Promise<void> {
  const tab = await postMessageToMain<{ payload?: Record<string, unknown> }>(COMMON_VIEW_EVENT.GetTabInfo, {
    id: useProjectStore().projectID,
  });
  for (const [name, value] of Object.entries(tab?.payload ?? {}))
    if (Object.hasOwn(starts, name)) await starts[name]!(value);
}
