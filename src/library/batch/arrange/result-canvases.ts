import { shallowReactive } from 'vue';
import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { untilReady } from '@/canvas/model/element-utilities';
import type { ElementRecord } from '@/canvas/model/record';
import type { ElementQuery } from '@/canvas/q-canvas/display-layer';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { moveUnit } from '@/canvas/q-canvas/unit-geometry';
import { Bounds } from '@/geometry/bounds';
import type { RectangleLike } from '@/geometry/rectangle';
import { logger } from '@/platform/logger';
import { toSvgUrl } from '@/project/canvas-pictures';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { makeCanvasData } from '@/project/stores/editor/canvas-entries';
import { PROCESSING_MODE } from '@/protocol/processing';
import { BatchTemplateService } from '../batch-template-service';
import { addPiece } from '../canvas/apply-values';
import { addMachineView, machineViewOf } from '../canvas/machine-view';
import { BatchTemplatePreview } from '../canvas/preview-canvases';
import type { BatchTemplateData } from '../data/batch-template-data';
import { resolveTable } from '../data/resolve-table';
import { LastWish } from '../last-wish';
import { ECanvasType, type ArrangeSettings } from '../names';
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

/** The copies of one canvas: the elements of each, and all their records. */
export interface Pieces {
  records: ElementRecord[];
  groups: string[][];
}

function changeTypeOf(changed: Partial<ArrangeSettings>): EArrangeChangeType {
  if ('rowsNumber' in changed) return EArrangeChangeType.row;
  return 'columnsNumber' in changed ? EArrangeChangeType.column : EArrangeChangeType.spacing;
}

/**
 * What the table's rows look like, laid out as they will be written. Begins with the last step, from the canvas and the
 * table as they are then, and ends with it.
 */
export class ResultCanvases {
  readonly state = shallowReactive({
    canvases: [] as { id: string; groups: string[][] }[],
    currentId: '',
    /** Addresses, by canvas. */
    pictures: {} as Record<string, string>,
    settings: undefined as ArrangeSettings | undefined,
    /** Some pieces don't lie on their sheet. Those beside it would be left out without a word. */
    isSheetTooSmall: false,
    finished: 0,
    /** All that has been asked for stands. */
    isReady: false,
  });
  readonly #source: QCanvas;
  readonly #template: CanvasRecord;
  /** The canvases' ids, also of those that are still being filled. */
  readonly #sheets: string[] = [];
  readonly #previews = new BatchTemplatePreview();
  readonly #builds = new LastWish();
  readonly #photographer = new LastWish();
  /** Another build is wanted than the one with this number, or none any more. */
  #wanted = 0;
  #isDownFirst = false;

  constructor(
    readonly data: BatchTemplateData,
    { isFirst = true } = {},
  ) {
    this.#source = QCanvasManager.getCanvas(data.canvasId)!;
    this.#template = BatchTemplateService.readTemplate(data);
    const { target } = this;
    // Pieces beside a template end its series, and nobody would know any more which rows are made. Whoever wants that
    // says so once, and may go back to the table.
    const isSeries =
      neighbours.device.dataSource?.data?.[data.canvasId]?.mode === PROCESSING_MODE.BATCH_PROCESS_VARIABLES;
    if (isFirst && (isSeries || data.ledger.pieces.length)) target.canvasType = ECanvasType.newCanvas;
    if (target.canvasType === ECanvasType.newCanvas && !this.allowCanvasNum)
      target.canvasType = ECanvasType.currentCanvas;
    target.canvasNum = this.#hasTemplate ? 1 : Math.min(target.canvasNum, this.allowCanvasNum);
  }

  /** Where the results go, which the canvas keeps for the next time. */
  get target() {
    return this.data.stepTreeData;
  }
  get #hasTemplate(): boolean {
    return this.target.canvasType === ECanvasType.currentCanvas;
  }
  get count(): number {
    return this.data.tableData.top?.size ?? 0;
  }

  /** How many new canvases the project has room for. */
  get allowCanvasNum(): number {
    return Math.max(0, MAX_CANVAS_NUM - useEditorStore().canvasList.filter(({ hidden }) => !hidden).length);
  }

  async changeCanvasType(type: ECanvasType): Promise<void> {
    this.target.canvasType = type;
    if (type === ECanvasType.currentCanvas) this.target.canvasNum = 1;
    await this.build();
  }

  async canvasNumChange(count: number): Promise<void> {
    this.target.canvasNum = count;
    await this.build();
  }

  // ---- building

  /** One after another; of several wishes the last one is built. */
  build(): Promise<void> {
    const number = ++this.#wanted;
    this.state.isReady = false;
    return this.#builds.push(() => this.#build(() => number === this.#wanted));
  }

  async #build(isWanted: () => boolean): Promise<void> {
    const { state } = this;
    state.finished = 0;
    const settings: ArrangeSettings[] = [];
    const canvases: typeof state.canvases = [];
    const shares = distribute([...(this.data.tableData.top?.keys() ?? [])], this.target.canvasNum);
    for (const [index, rows] of shares.entries()) {
      const id = (this.#sheets[index] ??= await this.#addCanvas());
      const canvas = this.#previews.getPreviewCanvas(id)!;
      this.#clear(canvas);
      const groups: string[][] = [];
      for (const rowId of rows) {
        if (!isWanted()) return;
        const row = await resolveTable(this.data, { rowId });
        groups.push(await addPiece(canvas, row, this.#template.displays));
        state.finished++;
      }
      // Only now they have the size that they keep.
      if (this.#isPrinted) await untilReady(canvas.getViewportDisplayObjects('all'));
      const layout = initDisplaysArrange(this.#measure(canvas, groups), canvas.viewport.worldWidth, this.#origin);
      this.#place(canvas, groups, layout);
      settings.push(layout.settings);
      canvases.push({ id, groups });
    }
    if (!isWanted()) return;
    for (const id of this.#sheets.splice(canvases.length)) this.#previews.deletePreviewCanvas(id);
    state.canvases = canvases;
    state.settings = settingAdaptorMap(settings);
    state.isSheetTooSmall = this.#reachBeyondSheet();
    this.#isDownFirst = false;
    const shown = canvases.find(({ id }) => id === state.currentId) ?? canvases[0];
    if (shown) this.show(shown.id);
    state.isReady = true;
    this.#takePictures();
  }

  /** A canvas that is only looked at, of the same size as the template's. */
  async #addCanvas(): Promise<string> {
    const { id } = makeCanvasData(QCanvasManager.size);
    const { worldWidth, worldHeight } = this.#source.viewport;
    const { renderer } = (await QCanvasManager.openToolCanvas()).app;
    const canvas = this.#previews.addToPreviewCanvas(id, {
      enableRule: false,
      enableGuideLine: false,
      canvasOptions: { renderer, viewportConfig: { worldWidth, worldHeight, offsetY: 0 } },
    });
    canvas.updateViewportConfig({ gridVisible: false, interactive: false });
    canvas.updatePointerConfig({ hoverEnabled: false });
    canvas.updateSelectorConfig({ active: false });
    canvas.setEnableTransformer(false);
    addMachineView(canvas);
    return id;
  }

  /** Leaves the template, if the results go beside it. */
  #clear(canvas: QCanvas): void {
    const { displays, layerData, groupData } = this.#template;
    canvas.clearSelected();
    if (canvas.getInteractiveElements().length) canvas.removeElements('all');
    canvas.updateDisplayConfig({ originLayerData: { ...layerData }, groupData, updateCanvasDisplay: false });
    if (!this.#hasTemplate) return;
    canvas.importDisplayJSON(displays, {
      createNewID: false,
      createNewGroupTag: false,
      needRecord: false,
      autoSelected: false,
      ignoreUpdateZOrder: true,
    });
  }

  get #isPrinted(): boolean {
    return this.#source.configManager.displayConfig.viewType === DISPLAY_VIEW_TYPE.PRINT;
  }

  /**
   * What elements cover: printed lines are as wide as they are, and must neither touch nor leave the film; lead lines
   * would be cut into a neighbour.
   */
  #boxOf(canvas: QCanvas, query: ElementQuery): RectangleLike {
    const elements = canvas.getViewportDisplayObjects(query);
    if (this.#isPrinted) return canvas.getStrokeBoundsOf(elements);
    const box = new Bounds();
    box.addRectangle(canvas.getDisplaysBounds(elements));
    const view = machineViewOf(canvas);
    for (const { id } of elements) for (const point of view?.linesBeside?.(id).flat() ?? []) box.addPoint(point);
    return box.getRectangle();
  }

  /** Copies keep clear of the template when it stays. */
  get #origin() {
    return this.#hasTemplate ? this.#boxOf(this.#source, 'all') : undefined;
  }

  #measure(canvas: QCanvas, groups: readonly string[][]) {
    return groups.map(ids => {
      const { width, height } = this.#boxOf(canvas, ids);
      return { width, height };
    });
  }

  #place(canvas: QCanvas, groups: readonly string[][], { places }: Layout): void {
    for (const [index, ids] of groups.entries()) {
      if (!ids.length) continue;
      const [shapes, box] = [canvas.getDisplaysBounds(ids), this.#boxOf(canvas, ids)];
      const { x, y } = places[index];
      const place = { x: x + shapes.x - box.x, y: y + shapes.y - box.y };
      moveUnit(canvas.viewport, canvas.getViewportDisplayObjects(ids), place);
    }
    machineViewOf(canvas)?.refresh?.();
  }

  #reachBeyondSheet(): boolean {
    return this.state.canvases.some(({ id, groups }) => {
      const { viewport } = this.#source;
      const { x, y, width, height } = this.#boxOf(this.getCanvas(id)!, groups.flat());
      return x + width > viewport.worldWidth || y + height > viewport.worldHeight;
    });
  }

  // ---- the grid

  changeArrange(changed: Partial<ArrangeSettings>): void {
    const { state } = this;
    if (!state.settings || !state.isReady) return;
    const arrangeParams = { ...state.settings, ...changed };
    const changeType = changeTypeOf(changed);
    if (changeType !== EArrangeChangeType.spacing) this.#isDownFirst = changeType === EArrangeChangeType.row;
    const layouts = state.canvases.map(({ id, groups }) => {
      const canvas = this.#previews.getPreviewCanvas(id)!;
      const request = { arrangeParams, changeType, isDownFirst: this.#isDownFirst };
      const layout = displaysArrange(this.#measure(canvas, groups), request, this.#origin);
      this.#place(canvas, groups, layout);
      return layout.settings;
    });
    state.settings = settingAdaptorMap(layouts);
    state.isSheetTooSmall = this.#reachBeyondSheet();
    this.#takePictures();
  }

  // ---- what has come out

  getCanvas(id: string): QCanvas | undefined {
    return this.#previews.getPreviewCanvas(id);
  }

  show(id: string): void {
    this.state.currentId = id;
    this.#previews.toggleCanvasRunning(id);
  }

  /** The last ones stay until the new ones are there. */
  #takePictures(): void {
    const takeAll = async () => {
      for (const { id } of this.state.canvases) {
        const picture = await this.getCanvas(id)?.exportCanvasThumbnail({ query: 'all' });
        if (picture?.data) this.state.pictures = { ...this.state.pictures, [id]: toSvgUrl(String(picture.data)) };
      }
    };
    this.#photographer
      .push(takeAll)
      .catch((error: unknown) => logger.warn('=> batch design: picture of a canvas', error));
  }

  /** All pieces, by canvas; nothing while some are missing. */
  readPieces(): Pieces[] | undefined {
    if (!this.state.isReady) return undefined;
    return this.state.canvases.map(({ id, groups }) => {
      const ids = new Set(groups.flat());
      const records = this.getCanvas(id)!
        .exportCanvasJSON()
        .filter(record => ids.has(record.id!));
      return { records, groups };
    });
  }

  /** A build that runs ends with its next piece. What comes after it has canvases of its own. */
  async dispose(): Promise<void> {
    this.#wanted++;
    this.state.isReady = false;
    this.#builds.clear();
    await this.#builds.push(async () => {});
    this.#previews.allCanvasDestroy();
  }
}
