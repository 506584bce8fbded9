import { createPinia } from 'pinia';
import { createApp } from 'vue';
import { GuideLinePlugin } from '@/canvas/plugins/guide-line-plugin';
import { RulerPlugin } from '@/canvas/plugins/ruler-plugin';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { createRotatorHandle, createTextCurveHandle } from '@/canvas/tools/view/handle-buttons';
import { TEXT_EDIT_CONFIG } from '@/canvas/tools/settings';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { gtmContextInfo } from '@/platform/analytics/application-events';
import { initSentry } from '@/platform/analytics/error-reports';
import { EventManager } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT, MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { tabIsThere } from '@/project/own-tab';
import { setUpProject } from '@/project/set-up-project';
import { useProjectStore } from '@/project/stores/project-store';
import { features } from '@/project/feature';
import { kvxUI, localization } from '@/ui';
import EditorPage from './editor-page.vue';
import { logStoreActions } from './log-store-actions';
import { projectMessageHandler } from './messages';
import StartError from './start-error.vue';

const CANVAS_GROUND = 0xf1f1f1;
const RULER_TEXT = 0x7f8084;
/** Tools and machine at the sides, top and bottom bar. */
const BARS = { width: 69 + 284, height: 48 + 32 };

function reportGraphics(renderer: CanvasRenderer): void {
  const version = renderer.gl.getParameter(renderer.gl.VERSION) as string;
  gtmContextInfo({ maxTextureSize: renderer.maxTextureSize, version });
}

/** Labels on the canvas stay as they are drawn first. */
const loadLabelFont = () => document.fonts.load("12px 'Inter Variable'").catch(() => []);

/** Everything that the drawing needs, at the same time. */
const prepareDrawing = () =>
  Promise.all([
    CanvasRenderer.create({ backgroundColor: CANVAS_GROUND, ...freeSpace() }),
    postMessageToMain(MAIN_PROCESS_EVENT.GetProjectViewId),
    loadPathKitOnPage(),
    loadLabelFont(),
  ]);

/** The place that the bars leave to the canvas. Graphics memory of another size would have to be made anew. */
function freeSpace() {
  const [width, height] = [innerWidth - BARS.width, innerHeight - BARS.height];
  return width > 0 && height > 0 ? { width, height } : {};
}

/** The tab stops waiting, and can be closed. */
async function tellFailure(): Promise<void> {
  const id = await postMessageToMain(MAIN_PROCESS_EVENT.GetProjectViewId);
  await postMessageToMain(COMMON_VIEW_EVENT.UpdateTabInfo, { id, status: 'error' });
}

/** Starts the project view in an element of the page. */
export async function startEditorPage(place: HTMLElement): Promise<void> {
  const drawing = prepareDrawing();
  // Told below, once there are texts to tell it with.
  drawing.catch(() => {});
  void initSentry();
  const i18n = await localization.setup({ mergeExtRes: true });
  const pinia = createPinia().use(logStoreActions);
  // Extensions of machines reach the stores here.
  Object.assign(globalThis, { pinia });
  const app = createApp(EditorPage).use(pinia).use(i18n).use(kvxUI);
  for (const [name, component] of Object.entries(features.components)) app.component(name, component);
  // Answered from now on, also while the page is still coming up or has failed to.
  EventManager.getInstance().registerActionHandlers(...projectMessageHandler());
  try {
    const [renderer, id] = await drawing;
    useProjectStore().setProjectId(id ?? '');
    setUpProject({
      drawing: {
        renderer,
        makeToolRenderer: () => CanvasRenderer.create({ backgroundColor: CANVAS_GROUND }),
        makeRuler: (size, options) => new RulerPlugin(size, { ...options, fontColor: RULER_TEXT }),
        makeGuideLines: () => new GuideLinePlugin(),
        transformAttrConfig: createRotatorHandle,
        textCurveHandle: createTextCurveHandle,
      },
    });
    TEXT_EDIT_CONFIG.textAreaContainer = '.text-edit-container';
    const tab = tabIsThere();
    app.mount(place);
    await tab;
    reportGraphics(renderer);
  } catch (error) {
    logger.error('=> editor page', error);
    void tellFailure();
    void window.hideProjectLoading?.();
    createApp(StartError).use(i18n).use(kvxUI).mount(place);
  }
}
