/*
 * Reacts to the view being shown, hidden or reloaded, and to requests from the host or web pages
 * to open projects, pictures and embedded pages. It keeps no state: the work goes to the canvas
 * registry, the stores or the main process. An entry is a plain function, or an object whose
 * "from" lists the senders it is meant for. Messages that carry a project id act only when that id
 * is this tab's own.
 */
import { until } from '@vueuse/core';
import { useUsbDetect } from '@/devices/use-usb-detect';
import { getDesignRequests } from '@/platform/design-requests';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { isPictureFromOutside } from '@/platform/web-commands';
import {
  ALL_VIEW_EVENT,
  BROWSER_VIEW_EVENT,
  COMMON_VIEW_EVENT,
  MAIN_PROCESS_EVENT,
  PROJECT_VIEW_EVENT,
} from '@/protocol/view-events';
import { hearOfCopy } from '@/project/clipboard/copies-elsewhere';
import { neighbours } from '@/project/neighbours';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useEmbedPageNewStore } from '@/project/stores/embed-page-new-store';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import { useImportStore } from '@/project/stores/import-store';
import { ExtraApp, useExtraAppStore } from '@/project/stores/extra-app-store';
import { useLeftPanelStore } from '@/project/stores/left-panel-store';
import { QCanvasManager } from '@/project/canvases/registry';
import type { MessageHandlers } from '@/platform/event-manager';
import { isOwn } from '@/project/own-tab';
import { useProjectState } from '@/project/stores/project-state';
import { tellTabAgain } from '@/project/tell-tab';
import { mapPictures } from '../applications/map-pictures';

/** The life of the view, and the web pages in it. */
export const viewMessages: MessageHandlers = {
  [BROWSER_VIEW_EVENT.BrowserViewActive]() {
    logger.info('[激活当前画布]');
    QCanvasManager.activeCurrentCanvas();
    // An open bitmap tool has a canvas of its own, which is woken in addition to the current one.
    if (useBitmapStore().isToolCanvasActive) QCanvasManager.activeToolCanvas();
  },
  [BROWSER_VIEW_EVENT.BrowserViewInActive]() {
    logger.info('[失活所有画布]');
    QCanvasManager.inactiveAllCanvas();
  },
  // Settles at the first press anywhere or once processing is visible, whichever comes first.
  // Listening in the capture phase on the window notices a press even if an element below stops
  // the event.
  [PROJECT_VIEW_EVENT.AwaitPress]: () =>
    Promise.race([
      new Promise<void>(resolve => addEventListener('pointerdown', () => resolve(), { once: true, capture: true })),
      until(() => Boolean(neighbours.device.ext?.reactiveData.processing.visible)).toBe(true),
    ]),
  [MAIN_PROCESS_EVENT.PREOJECT_RECOVER]: () => location.reload(),
  [PROJECT_VIEW_EVENT.SYNC_BACKUP_TAB_STATUS]: () => tellTabAgain(useProjectState().projectID),
  'network-error': () => useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'announcement.network_error' }),
  usbChange({ data }) {
    useUsbDetect().setStatus(data?.status);
  },
  [ALL_VIEW_EVENT.SkipProjectGuide]({ projectID }) {
    if (isOwn(projectID)) void useLeftPanelStore().showGuideLearning();
  },
  /** Batch fill had to wait for them. */
  [PROJECT_VIEW_EVENT.ModelsUpdated]: () => useExtraAppStore().updateCurrentPanel(ExtraApp.SmartFillNet),

  copying: ({ data }) => hearOfCopy(data),
  openVivra({ projectId }) {
    if (isOwn(projectId)) useEmbedPageStore().openVivraPage();
  },
  [PROJECT_VIEW_EVENT.openProjectEmbedPage]: ({ data }) => useEmbedPageStore().openEmbedPage(data.url),
  'route-change': {
    from: ['view', 'frame', 'registered'],
    handle: () => useEmbedPageStore().getEmbedPageHistory(),
  },
  importImageOutSide({ projectId, payload }) {
    if (isOwn(projectId)) void useImportStore().importImage(payload);
  },
  webCommandOpenProject: {
    from: ['view', 'frame', 'registered'],
    async handle(command) {
      // No answer counts as no open tabs.
      const openTabs = (await postMessageToMain(COMMON_VIEW_EVENT.GetProjectTabLength)) ?? 0;
      // The requests are worked out once, then sent one at a time: each tab is asked for only
      // after the one before it was answered.
      for (const request of await getDesignRequests(command, openTabs))
        await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, request);
    },
  },
  webCommandOpenImage: {
    from: ['view', 'frame', 'registered'],
    async handle({ payload }) {
      // A payload that fails the check changes nothing, so the embedded pages stay open too.
      if (!isPictureFromOutside(payload)) return;
      await useImportStore().importImage(payload);
      // The pages close only after the import has succeeded; if it rejects, they remain.
      useEmbedPageStore().closeVivraPage();
      useEmbedPageStore().closeEmbedPage();
    },
  },
  webCommandBatchOpenImage: {
    from: ['view', 'frame', 'registered'],
    async handle({ payload }) {
      const { displays } = (payload ?? {}) as { displays?: unknown };
      // What a page sends may have any shape: a displays value that is no array gives no pictures,
      // and of three entries with one unfit, two are imported.
      const pictures = Array.isArray(displays) ? displays.filter(isPictureFromOutside) : [];
      // Unlike with a single picture, the page closes before the import begins.
      useEmbedPageNewStore().closeEmbedPage({ keepUrl: true });
      await useImportStore().importImages(mapPictures(pictures));
    },
  },
};
