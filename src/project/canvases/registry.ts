import { merge } from 'lodash-es';
import { shallowReactive } from 'vue';
import type { ElementRecord } from '@/canvas/contracts';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { deepCopy } from '@/canvas/model/deep-copy';
import type { ElementQuery } from '@/canvas/q-canvas/display-layer';
import type { CanvasOptions } from '@/canvas/q-canvas/options';
import { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { RulerPluginOptions } from '@/canvas/plugins/ruler-plugin';
import { DEFAULT_CANVAS_CONFIG, DEFAULT_LAYER_COLOR } from '@/protocol/canvas-defaults';
import { logger } from '@/platform/logger';
import { canvasHandlers } from './canvas-handlers';
import { editorCanvasOptions, RULER_OPTIONS } from './canvas-options';
import { drawingParts } from './drawing-parts';
import { CanvasEventManager } from './event-manager';
import { countPoints, showFigures } from './figures';
import { convertToSvgPath, extractContours, genCenterTrace, getOutlinePath } from './outlines';

export interface CreateCanvasParams {
  enableRule?: boolean;
  enableGuideLine?: boolean;
  canvasOptions?: Partial<CanvasOptions>;
}

export interface ClipboardData {
  canvasId: string;
  data: ElementRecord[];
  [key: string]: unknown;
}

const TOOL_CANVAS_MARGIN = 42;

const emptyClipboard = (): ClipboardData => ({ canvasId: '', data: [] });

/** The canvases of the project that is open; one of them is current, and only that one is drawn. */
export class QCanvasManager {
  /** Vue follows which canvases there are, and looks into none. */
  static readonly #canvases = shallowReactive(new Map<string, QCanvas>());
  static #id = '';
  static #toolCanvas: QCanvas | undefined;
  static #openedToolCanvas: Promise<QCanvas> | undefined;
  static clipboardData = emptyClipboard();

  static get id() {
    return this.#id;
  }
  /** Makes another canvas the current one. */
  static set id(id: string) {
    this.inactiveCanvas(this.#id);
    this.#id = id;
    this.activeCanvas(id);
  }
  static get canvas(): QCanvas | undefined {
    return this.#canvases.get(this.#id);
  }
  static get canvasList(): Map<string, QCanvas> {
    return this.#canvases;
  }
  static get size() {
    return this.#canvases.size;
  }
  static getAllCanvasIds(): string[] {
    return [...this.#canvases.keys()];
  }
  static getCanvas(id: string): QCanvas | undefined {
    return this.#canvases.get(id);
  }

  // ---- coming and going

  /** Without a canvas, makes one that the editor follows. */
  static add(id: string, canvas?: QCanvas): QCanvas {
    const added = canvas ?? this.createCanvas();
    if (!canvas) {
      this.initCanvasEvent(added);
      // Panels above the drawings may have taken some of what is kept free for them.
      const [other] = this.#canvases.values();
      if (other) added.viewport.offsetY = other.viewport.offsetY;
    }
    if (added.id !== id) added.id = id;
    this.#canvases.set(id, added);
    return added;
  }

  static delete(id: string): void {
    this.#canvases.get(id)?.destroy();
    this.#canvases.delete(id);
  }

  static clear(): void {
    this.#canvases.clear();
  }

  static destroyAll(): void {
    for (const canvas of this.#canvases.values()) canvas.destroy();
    this.clear();
    this.clipboardData = emptyClipboard();
  }

  static initCanvas(record: CanvasRecord, options?: { needEmit?: boolean; formHistory?: boolean }): QCanvas {
    const canvas = this.add(record.id);
    canvas.importCanvasProjectJSON(record, options);
    return canvas;
  }

  static deserialize(records: readonly CanvasRecord[]): void {
    for (const record of records) this.initCanvas(record);
  }

  static activeCanvas(id: string): void {
    this.#canvases.get(id)?.start();
  }
  static inactiveCanvas(id: string): void {
    this.#canvases.get(id)?.stop();
  }
  static activeCurrentCanvas(): void {
    this.canvas?.start();
  }
  static activeToolCanvas(): void {
    this.toolCanvas.start();
  }
  static inactiveAllCanvas(): void {
    for (const canvas of this.#canvases.values()) canvas.stop();
    this.#toolCanvas?.stop();
  }

  /** The tool canvas, ready to be shown in the page beside that of the project. */
  static openToolCanvas(): Promise<QCanvas> {
    return (this.#openedToolCanvas ??= this.#giveToolCanvasRenderer());
  }

  static async #giveToolCanvasRenderer(): Promise<QCanvas> {
    // Where the browser has none to spare, both share one, and the project's canvas is blank meanwhile.
    const renderer = await drawingParts()
      .makeToolRenderer?.()
      .catch((error: unknown) => logger.warn('=> tool canvas', error));
    if (renderer) this.toolCanvas.app.changeRenderer(renderer);
    return this.toolCanvas;
  }

  /** A second canvas, for mock-ups and for pictures of elements that aren't on the project's. */
  static get toolCanvas(): QCanvas {
    if (!this.#toolCanvas) {
      const margin = TOOL_CANVAS_MARGIN;
      this.#toolCanvas = this.createCanvas({
        enableRule: false,
        enableGuideLine: false,
        canvasOptions: {
          viewportConfig: {
            offsetX: margin,
            offsetY: margin,
            offsetBottom: margin,
            offsetRight: margin,
            fitOffsetRatio: 0,
          },
        },
      });
      this.#toolCanvas.name = 'toolCanvas';
      CanvasEventManager.initToolCanvasEvents(this.#toolCanvas);
      this.#toolCanvas.stop();
    }
    return this.#toolCanvas;
  }

  /** A canvas that nobody sees and nobody else can reach, as long as `use` needs it. */
  static async withOwnCanvas<Result>(use: (canvas: QCanvas) => Promise<Result>): Promise<Result> {
    const canvas = this.createCanvas({ enableRule: false, enableGuideLine: false });
    try {
      return await use(canvas);
    } finally {
      canvas.destroy();
    }
  }

  static updateInitHistoryLogAll(): void {
    for (const canvas of this.#canvases.values()) canvas.updateInitLog();
  }

  // ---- construction

  static createCanvas({ enableRule = true, enableGuideLine = true, canvasOptions }: CreateCanvasParams = {}): QCanvas {
    const { view } = canvasHandlers();
    const { renderer = drawingParts().renderer, ...given } = canvasOptions ?? {};
    const { displayConfig, ...defaults } = deepCopy(DEFAULT_CANVAS_CONFIG);
    const options: CanvasOptions = merge(defaults, editorCanvasOptions(enableRule, this.transformAttrConfig), given);
    const canvas = new QCanvas({ ...options, renderer });
    canvas.updateDisplayConfig({
      layerTag: DEFAULT_LAYER_COLOR,
      layerColor: DEFAULT_LAYER_COLOR,
      originLayerData: {},
      hoverColor: displayConfig.hoverColor,
      updateCanvasDisplay: false,
      viewType: view.type,
    });
    canvas.updateViewportConfig({ gridVisible: view.grid.isShow });
    if (enableRule) this.addRule(canvas);
    if (enableGuideLine) this.addGuideLine(canvas);
    return canvas;
  }

  /** The button that turns the selection; a new one each time, since a frame keeps its own. */
  static get transformAttrConfig(): Record<string, unknown> {
    return drawingParts().transformAttrConfig?.() ?? {};
  }

  static initCanvasEvent(canvas: QCanvas): void {
    CanvasEventManager.initMainCanvasEvents(canvas);
  }

  static addRule(canvas: QCanvas, overrides: RulerPluginOptions = {}): void {
    const { width, height } = canvas.app.screen;
    const ruler = drawingParts().makeRuler?.({ width, height }, { ...RULER_OPTIONS, ...overrides });
    if (!ruler) return;
    for (const [name, handler] of Object.entries(canvasHandlers().ofRuler)) if (handler) ruler.on?.(name, handler);
    canvas.registerPlugin(ruler);
  }

  static addGuideLine(canvas: QCanvas): void {
    const guideLines = drawingParts().makeGuideLines?.();
    if (guideLines) canvas.registerPlugin(guideLines);
  }

  // ---- known by name; what they do stands in files of their own

  static readonly getOutlinePath = getOutlinePath;
  static readonly convertToSvgPath = convertToSvgPath;
  static readonly genCenterTrace = genCenterTrace;

  /** The outline of some elements, or of all, without holes inside pictures. */
  static extractContours(ids?: string[]): Promise<string> {
    return extractContours(this.canvas, ids);
  }

  static getDisplaysInfo(query?: ElementQuery, canvasId = this.#id) {
    return countPoints(this.#canvases.get(canvasId), query);
  }

  static setDebugMode(): void {
    showFigures(() => ({ canvas: this.canvas, toolCanvas: this.#toolCanvas }));
  }

  static editImage(): void {}
}

export const useCanvas = (): QCanvas | undefined => QCanvasManager.canvas;
export const useToolCanvas = (): QCanvas => QCanvasManager.toolCanvas;
