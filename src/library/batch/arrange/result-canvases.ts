import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { moveUnit } from '@/canvas/q-canvas/unit-geometry';
import { logger } from '@/platform/logger';
import { toSvgUrl, useEditorStore } from '@/project';
import { QCanvasManager } from '@/project/canvases/registry';
import { makeCanvasData } from '@/project/stores/editor/canvas-list';
import { importCurrentDisplays, replaceDisplays } from '../canvas/apply-values';
import { BatchTemplatePreview } from '../canvas/preview-canvases';
import type { BatchTemplateData } from '../data/batch-template-data';
import { resolveTable, type ResolvedRow } from '../data/resolve-table';
import { LastWish } from '../last-wish';
import { defaultSettingParams, ECanvasType, type ArrangeSettings, type BatchCanvasItem } from '../names';
import {
  displaysArrange,
  distribute,
  EArrangeChangeType,
  initDisplaysArrange,
  settingAdaptorMap,
  type Layout,
} from './layouts';

/** The most canvases that a project may hold. */
const MAX_CANVAS_NUM = 10;

/** The last step's canvases: what the table's rows look like, laid out as they will be written. */
export class ResultCanvases {
  readonly #builds = new LastWish();
  #isDownFirst = false;

  constructor(readonly data: BatchTemplateData) {}

  get #state() {
    return this.data.stepTreeData;
  }
  get #hasTemplate(): boolean {
    return this.#state.canvasType === ECanvasType.currentCanvas;
  }

  /** How many new canvases the project has room for. */
  get allowCanvasNum(): number {
    return Math.max(0, MAX_CANVAS_NUM - useEditorStore().canvasList.filter(({ hidden }) => !hidden).length);
  }

  /** With the table as it is now. */
  async initCanvasData(): Promise<void> {
    this.#state.tableDataVarList = await resolveTable(this.data);
    if (!this.#hasTemplate && !this.allowCanvasNum) this.#state.canvasType = ECanvasType.currentCanvas;
    this.#state.canvasNum = this.#hasTemplate ? 1 : Math.min(this.#state.canvasNum, this.allowCanvasNum);
    await this.#rebuild();
  }

  async changeCanvasType(type: ECanvasType): Promise<void> {
    this.#state.canvasType = type;
    if (type === ECanvasType.currentCanvas) this.#state.canvasNum = 1;
    await this.#rebuild();
  }

  async canvasNumChange(count: number): Promise<void> {
    this.#state.canvasNum = count;
    await this.#rebuild();
  }

  // ---- building

  /** One after another; of several wishes the last one is built. */
  #rebuild(): Promise<void> {
    return this.#builds.push(async () => {
      const { tableDataVarList, canvasNum, stepThreeCanvasList: before } = this.#state;
      const rows = Object.entries(tableDataVarList as Record<string, ResolvedRow>);
      const settings: ArrangeSettings[] = [];
      const items: BatchCanvasItem[] = [];
      for (const [index, share] of distribute(rows, canvasNum).entries()) {
        const canvasData = before[index]?.canvasData ?? this.addCanvas();
        const built = await this.initArrange(Object.fromEntries(share), canvasData.id);
        settings.push(built.settings);
        const thumbnail = { data: before[index]?.thumbnail.data ?? '', dirty: true, promise: undefined };
        items.push({ canvasData, varList: built.varList, currentCanvasDisplaysIds: built.groups, thumbnail });
      }
      for (const { canvasData } of before.slice(items.length)) BatchTemplatePreview.deletePreviewCanvas(canvasData.id);
      this.#state.stepThreeCanvasList = items;
      this.#state.settingParams = settings.length ? settingAdaptorMap(settings) : { ...defaultSettingParams };
      this.#isDownFirst = false;
      const shown = items.find(({ canvasData }) => canvasData.id === this.#state.currentId) ?? items[0];
      if (shown) this.show(shown.canvasData.id);
    });
  }

  /** A canvas that is only looked at, of the same size as the template's. */
  addCanvas(): BatchCanvasItem['canvasData'] {
    const record = makeCanvasData(QCanvasManager.size);
    const { worldWidth, worldHeight } = this.#source!.viewport;
    const { renderer } = QCanvasManager.toolCanvas.app;
    const canvas = BatchTemplatePreview.addToPreviewCanvas(record.id, {
      enableRule: false,
      enableGuideLine: false,
      canvasOptions: { renderer, viewportConfig: { worldWidth, worldHeight, offsetY: 0 } },
    });
    canvas.updateViewportConfig({ gridVisible: false, interactive: false });
    canvas.updatePointerConfig({ hoverEnabled: false });
    canvas.updateSelectorConfig({ active: false });
    canvas.setEnableTransformer(false);
    return record;
  }

  get #source(): QCanvas | undefined {
    return QCanvasManager.getCanvas(this.data.canvasId);
  }

  async initArrange(rows: Record<string, ResolvedRow>, canvasId: string) {
    const canvas = BatchTemplatePreview.getPreviewCanvas(canvasId)!;
    const originDisplays = this.data.canvasData?.displays ?? [];
    canvas.clearSelected();
    if (canvas.getInteractiveElements().length) canvas.removeElements('all');
    const { layerData, groupData } = this.data.canvasData ?? {};
    canvas.updateDisplayConfig({ originLayerData: { ...layerData }, groupData, updateCanvasDisplay: false });
    if (this.#hasTemplate)
      canvas.importDisplayJSON(originDisplays, {
        createNewID: false,
        createNewGroupTag: false,
        needRecord: false,
        autoSelected: false,
        ignoreUpdateZOrder: true,
      });
    const imported = await importCurrentDisplays({ canvas, varList: rows, originDisplays });
    const groups = await replaceDisplays({ canvas, ...imported });
    // Only now they have the size that they keep.
    const layout = initDisplaysArrange(this.#measure(canvas, groups), canvas.viewport.worldWidth, this.#origin);
    this.#place(canvas, groups, layout);
    return { varList: imported.newVarList, groups, settings: layout.settings };
  }

  /** Copies keep clear of the template when it stays. */
  get #origin() {
    return this.#hasTemplate ? this.#source?.getDisplaysBounds('all') : undefined;
  }

  #measure(canvas: QCanvas, groups: readonly string[][]) {
    return groups.map(ids => {
      const { width, height } = canvas.getDisplaysBounds(ids);
      return { width, height };
    });
  }

  #place(canvas: QCanvas, groups: readonly string[][], { places }: Layout): void {
    for (const [index, ids] of groups.entries())
      if (ids.length) moveUnit(canvas.viewport, canvas.getViewportDisplayObjects(ids), places[index]!);
  }

  // ---- the grid

  changeArrange(changed: Partial<ArrangeSettings>): void {
    const { settingParams, stepThreeCanvasList } = this.#state;
    if (!settingParams) return;
    const arrangeParams = { ...settingParams, ...changed };
    const changeType =
      'rowsNumber' in changed
        ? EArrangeChangeType.row
        : 'columnsNumber' in changed
          ? EArrangeChangeType.column
          : EArrangeChangeType.spacing;
    if (changeType !== EArrangeChangeType.spacing) this.#isDownFirst = changeType === EArrangeChangeType.row;
    const layouts = stepThreeCanvasList.flatMap(({ canvasData, currentCanvasDisplaysIds: groups }) => {
      const canvas = BatchTemplatePreview.getPreviewCanvas(canvasData.id);
      if (!canvas) return [];
      const request = { arrangeParams, changeType, isDownFirst: this.#isDownFirst };
      const layout = displaysArrange(this.#measure(canvas, groups), request, this.#origin);
      this.#place(canvas, groups, layout);
      return layout.settings;
    });
    this.#state.settingParams = settingAdaptorMap(layouts);
    this.setThumbnailsDirty();
  }

  // ---- looking at them

  show(canvasId: string): void {
    this.#state.currentId = canvasId;
    BatchTemplatePreview.toggleCanvasRunning(canvasId);
  }

  setThumbnailsDirty(): void {
    this.#state.stepThreeCanvasList = this.#state.stepThreeCanvasList.map(item => ({
      ...item,
      thumbnail: { ...item.thumbnail, dirty: true },
    }));
  }

  /** The last picture at once; a new one takes its place when it's there. */
  getThumbnail(canvasId: string): string {
    const { thumbnail } = this.#state.stepThreeCanvasList.find(({ canvasData }) => canvasData.id === canvasId) ?? {};
    if (thumbnail?.dirty && !thumbnail.promise) thumbnail.promise = this.#takePicture(canvasId, thumbnail);
    return thumbnail?.data ?? '';
  }

  async #takePicture(canvasId: string, thumbnail: BatchCanvasItem['thumbnail']): Promise<void> {
    try {
      const picture = await BatchTemplatePreview.getPreviewCanvas(canvasId)?.exportCanvasThumbnail({ query: 'all' });
      const data = picture?.data ? toSvgUrl(String(picture.data)) : '';
      this.#state.stepThreeCanvasList = this.#state.stepThreeCanvasList.map(item =>
        item.thumbnail === thumbnail ? { ...item, thumbnail: { data, dirty: false, promise: undefined } } : item,
      );
    } catch (error) {
      logger.warn('=> batch design: picture of a canvas', error);
    }
  }

  /** Settles when no build touches the canvases any more. */
  async idle(): Promise<void> {
    await this.#builds.push(async () => {});
  }

  async previewCanvasDestroy(): Promise<void> {
    this.#builds.clear();
    await this.idle();
    BatchTemplatePreview.allCanvasDestroy();
    this.data.clearData();
  }
}
