import { until } from '@vueuse/core';
import { gtmOsInfo } from '@/platform/analytics/application-events';
import { delay } from '@/platform/async';
import { generatorUrlToFile } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { getBridge } from '@/platform/get-bridge';
import {
  fontManager,
  setupPageLoaded,
  useDisplayStore,
  useEditorStore,
  useEmbedPageStore,
  useImportStore,
  useProjectStore,
} from '@/project';
import { importCertificate } from './import-certificate';

const LOADING_TIME = 1500;

const nextFrame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));

/** As soon as the project is there; after a while in any case, so that a slow one can be seen coming. */
async function uncover(): Promise<void> {
  const isThere = () => Boolean(useEditorStore().canvas) && !useProjectStore().projectLoading;
  await Promise.race([until(isThere).toBe(true).then(nextFrame), delay(LOADING_TIME)]);
  if (!window.hideProjectLoading) return;
  await window.hideProjectLoading();
  void postMessageToAllView({ type: 'projectMounted' });
}

const starts: Record<string, (value: any, payload: Record<string, any>) => unknown> = {
  openVivra: (isWanted: boolean) => isWanted && useEmbedPageStore().openVivraPage(),
  async importImage({ url, source, traceInfo = {} }) {
    const file = await generatorUrlToFile(url);
    await useImportStore().openImage({ file, resourceOrigin: source, traceInfo, source });
  },
  importPDF: (isWanted: boolean, { certType }) => isWanted && importCertificate(certType),
};

/** What the tab was opened for besides its project. */
async function doWhatWasAsked(): Promise<void> {
  const tab = await postMessageToMain(COMMON_VIEW_EVENT.GetTabInfo, { id: useProjectStore().projectID });
  const { payload = {} } = tab ?? {};
  for (const [name, value] of Object.entries(payload))
    if (Object.hasOwn(starts, name)) await starts[name]!(value, payload);
}

async function prepareTexts(): Promise<void> {
  const display = useDisplayStore();
  await fontManager().openDefaultFont();
  if (!display.fontLoaded) await display.listDisplayFonts();
}

async function reportSystem(): Promise<void> {
  const info = await getBridge()?.getOsInfo?.();
  if (info) gtmOsInfo(info as never);
}

/** All that a project's tab does from its first frame until its user can work. */
export async function openTab(): Promise<void> {
  logger.info('=> editor mounted');
  void uncover();
  await setupPageLoaded();
  await doWhatWasAsked();
  // Reading fonts and trying the graphics card take long: the drawing comes first.
  requestIdleCallback(() => void prepareTexts(), { timeout: LOADING_TIME });
  requestIdleCallback(() => void reportSystem());
}
