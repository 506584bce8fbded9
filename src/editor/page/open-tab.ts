import { until } from '@vueuse/core';
import { updateGlobalConfig } from '@/canvas/model/global-config';
import { checkExtUpdate } from '@/devices/check-ext-update';
import { gtmOsInfo } from '@/platform/analytics/application-events';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { pauseProjectLoading } from '@/platform/project-loading';
import { useSettingsLocal } from '@/platform/settings';
import { postMessageToAllView } from '@/platform/view-messages';
import { SETTING_CACHE_KEYS } from '@/protocol/settings';
import { getBridge } from '@/platform/get-bridge';
import { fontManager } from '@/project/fonts';
import { setupPageLoaded } from '@/project/open/open-tab-project';
import { tabIsThere, takeWishes } from '@/project/own-tab';
import { useDisplayStore } from '@/project/stores/display-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import { useImportStore } from '@/project/stores/import-store';
import { useProjectStore } from '@/project/stores/project-store';
import { QCanvasManager } from '@/project/canvases/registry';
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
    const importing = useImportStore();
    const file = await importing.downloadImage(url);
    await importing.openImage({ file, resourceOrigin: source, traceInfo, source });
  },
  importPDF: (isWanted: boolean, { certType }) => isWanted && importCertificate(certType),
};

/** What the tab was opened for besides its project. Without a picture that can't be had, it is a tab like any other. */
async function doWhatWasAsked(): Promise<void> {
  const payload = await takeWishes(Object.keys(starts));
  for (const [name, value] of Object.entries(payload))
    try {
      if (Object.hasOwn(starts, name)) await starts[name](value, payload);
    } catch (error) {
      logger.error('=> editor start', name, error);
    }
}

async function prepareTexts(): Promise<void> {
  const display = useDisplayStore();
  await fontManager().openDefaultFont();
  if (!display.fontLoaded) await display.listDisplayFonts();
}

async function reportSystem(): Promise<void> {
  const info = await getBridge()?.getOsInfo?.();
  if (info) gtmOsInfo({ ...info });
}

/** The first picture takes longest. While the page waits for its tab it draws one, of a canvas that is nobody's. */
async function drawEmptyFrame(): Promise<void> {
  const canvas = QCanvasManager.createCanvas();
  canvas.start();
  await nextFrame();
  canvas.destroy();
}

/** Before it has one, nobody sees the page. */
async function waitForTab(): Promise<void> {
  let goOn = () => {};
  const waiting = requestIdleCallback(() => {
    goOn = pauseProjectLoading();
    drawEmptyFrame().catch((error: unknown) => logger.warn('=> empty frame', error));
  });
  await tabIsThere();
  cancelIdleCallback(waiting);
  goOn();
}

async function updateExtensions(): Promise<void> {
  const isAutoUpdateExt = useSettingsLocal(SETTING_CACHE_KEYS.SettingUpdateDevice).value;
  try {
    await checkExtUpdate({ shouldCheckUpdate: true, isAutoUpdateExt });
  } catch (error) {
    logger.warn('=> extension update', error);
  }
}

/** All that a project's tab does from its first frame until its user can work. */
export async function openTab(): Promise<void> {
  logger.info('=> editor mounted');
  await waitForTab();
  // One look for the whole run: shapes that are there already would keep theirs.
  updateGlobalConfig({ enableFill: useSettingsLocal(SETTING_CACHE_KEYS.SettingShownFill).value });
  void uncover();
  await setupPageLoaded();
  requestIdleCallback(() => void updateExtensions(), { timeout: LOADING_TIME });
  await doWhatWasAsked();
  // Reading fonts and trying the graphics card take long: the drawing comes first.
  requestIdleCallback(() => void prepareTexts(), { timeout: LOADING_TIME });
  requestIdleCallback(() => void reportSystem());
}
