/*
 * Fetches the tab's payload by project id and runs the matching entry of `starts` for each name in
 * it, one after the other in the payload's order. A failing step rejects the whole call and leaves
 * out those after it.
 */
import { COMMON_VIEW_EVENT, generatorUrlToFile, postMessageToMain } from '@/platform';
import { useEmbedPageStore, useImportStore, useProjectStore } from '@/project';
import { importCertificate } from './import-certificate';

const starts: Record<string, (value: any, payload: Record<string, any>) => unknown> = {
  openVivra: (isWanted: boolean) => isWanted && useEmbedPageStore().openVivraPage(),
  async importImage({ url, source, traceInfo = {} }) {
    const file = await generatorUrlToFile(url);
    await useImportStore().openImage({ file, resourceOrigin: source, traceInfo, source });
  },
  // `certType` comes from the payload beside it; having no entry here, that name is skipped
  // itself.
  importPDF: (isWanted: boolean, { certType }) => isWanted && importCertificate(certType),
};

/** Does what the tab was opened for, once its project is there. */
export async function startTab(): Promise<void> {
  const tab = await postMessageToMain(COMMON_VIEW_EVENT.GetTabInfo, {
    id: useProjectStore().projectID,
  });
  const { payload = {} } = tab ?? {};
  for (const [name, value] of Object.entries(payload))
    if (Object.hasOwn(starts, name)) await starts[name]!(value, payload);
}
