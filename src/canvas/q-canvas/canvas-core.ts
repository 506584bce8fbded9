import EventEmitter from 'eventemitter3';
import { nanoid } from 'nanoid';
import type { CanvasPlugin, ElementRecord, GroupMap, OperationRecord, SceneElement } from '../contracts';
import { DEFAULT_VIEWPORT_CONFIG } from '../defaults';
import { OPERATION_TYPE, VIEWPORT_EVENT } from '../enums';
import { GlobalCanvasConfig } from '../model/global-config';
import { GridPlugin } from '../plugins/grid-plugin';
import { SceneNode } from '../scene';
import { CanvasViewport } from '../tools/view/canvas-viewport';
import { SelectionTransformer } from '../tools/transformer/selection-transformer';
import { ModeManager } from '../tools/modes/mode-manager';
import { TextCurveHandle } from '../tools/text-curve';
import { SelectionRectangle } from '../tools/view/selection-rectangle';
import type { CentralAxis } from '../tools/view/central-axis';
import { ArrayCreator } from '../tools/arrays';
import { AlignController } from '../tools/align';
import { CanvasStage } from '../tools/view/canvas-stage';
import { CanvasInteractionManager } from '../tools/input/canvas-interaction-manager';
import type { BitmapMaskEditing } from './mask-editing';
import { CanvasApp, type AppConfig } from './canvas-app';
import { CanvasConfigManager, type LayerEntry, type ProcessingLook } from './config-manager';
import { OperationStack } from './operation-stack';
import type { CanvasOptions } from './options';
import type { QCanvas } from './q-canvas';
import { canvasForTools } from './tool-canvas';

/** Written into stored canvases. */
const CANVAS_VERSION = '2.0.0';

/** The state of one canvas, and how it is put together. The operations on it are mix-ins of `QCanvas`. */
export class CanvasCore extends EventEmitter {
  plugins: CanvasPlugin[] = [];
  /** Nodes that the plug-ins of a name have put on the canvas. */
  pluginDisplayMap: Record<string, SceneNode[]> = {};
  app!: CanvasApp;
  viewport!: CanvasViewport;
  transformer!: SelectionTransformer;
  /** Previews and what edit modes work on. */
  tempLayer!: SceneNode;
  selector!: SelectionRectangle;
  centralAxis: CentralAxis | undefined = undefined;
  centralAxisCb: (() => void) | undefined = undefined;
  bitmapMaskEditing: BitmapMaskEditing | null = null;
  _operationStack = new OperationStack<OperationRecord>();
  /** What a drawing tool is drawing. */
  curDisplayObject: SceneElement | undefined = undefined;
  modeManager: ModeManager;
  configManager = new CanvasConfigManager();
  globalManager = GlobalCanvasConfig;
  batchCreate: ArrayCreator;
  alignController: AlignController;
  isDragMode = false;
  enableSelectElements = true;
  canvasOptions!: CanvasOptions;
  /** Outlines that the user hasn't confirmed yet, and those computed before. */
  tempOutline: SceneElement[] | null = null;
  readonly tempOutlineMap = new Map<string, { outlinePath: string[] }>();
  outlineRequest: object | undefined = undefined;
  /** A point picks the nearest element instead of the smallest one under it. */
  _accuratePointSelect = false;
  /** So many screen pixels beside an element still mean it. */
  hitPadding = 0;
  textCurve: TextCurveHandle | undefined = undefined;
  scaleMode: string | undefined = undefined;
  _id = nanoid();
  _name = '';
  _isMultiSelectMode = false;
  multiSelectEnabled: boolean | undefined = undefined;
  groupSelectEnabled: boolean | undefined = undefined;
  hoverEnabled: boolean | undefined = undefined;
  lockSelectEnabled: boolean | undefined = undefined;
  // How the last selection was made; the next align command uses it up.
  isMutilSelectWithShift = false;
  isFrameSelectMode = false;
  gridPlugin!: GridPlugin;
  version = CANVAS_VERSION;
  selectedGroupTags: string[] = [];
  groupMap: GroupMap = {};
  /** By element, how it shows the way in which it is processed. That has a history of its own: canvas steps leave it. */
  readonly processingLooks = new Map<string, ProcessingLook>();
  _layerMap: Record<string, LayerEntry> = {};
  _layerNamesRecord: Record<string, string> = {};
  zOrderImage: Record<string, number> = {};
  /** Group tag or element id that joined the selection last. */
  lastSelectedKey = '';
  /** Records of the stored canvas that this version can't show; they are written back as they came. */
  unreadableRecords: ElementRecord[] = [];
  kvxGlobalConf = new Map<string, unknown>();
  contextInfo: { bitmapMaxSize?: number } | undefined = undefined;
  started = false;
  /** Listeners: (width, height), after the stage took a new size. */
  readonly onStageResize = new EventEmitter<{ onStageResize: [number, number] }>();
  /** Shared by everything that belongs to one action of the user. */
  recordId: string | null = null;
  /** Loads whose elements belong to a larger change: that one is recorded, not they. */
  composing = 0;
  /** Panels beside the canvas have changed their size by this; the next resize takes it into account. */
  pendingResizeOffset: { rw?: number; bh?: number } | null = null;
  isResizing = false;

  // Pointer state
  currentPointerOverTargets: SceneElement[] = [];
  currentPenetrableTargets: SceneElement[] = [];
  recordPenetrationEle: SceneElement | null = null;
  hitBlankWhenPointerDown = false;
  pointerDownGlobalPos: { x: number; y: number } | null = null;
  manualSelect = false;
  /** The pointer of the press that the canvas works on. */
  pressingPointer: number | null = null;
  multiKey = 'shiftKey';

  constructor() {
    super();
    this.modeManager = new ModeManager(canvasForTools(this as unknown as QCanvas));
    this.batchCreate = new ArrayCreator();
    this.alignController = new AlignController();
  }

  get id() {
    return this._id;
  }
  set id(id: string) {
    this._id = id;
    if (this.app) this.app.stage.name = stageName(id);
  }
  get name() {
    return this._name;
  }
  set name(name: string) {
    this._name = name;
  }
  get operationStack() {
    return this._operationStack;
  }
  get layerMap() {
    return this._layerMap;
  }
  set layerMap(map: Record<string, LayerEntry>) {
    this._layerMap = map;
  }
  get layerNamesRecord() {
    return this._layerNamesRecord;
  }
  get isMultiSelectMode() {
    return this._isMultiSelectMode;
  }
  set isMultiSelectMode(on: boolean) {
    this._isMultiSelectMode = on;
  }
  get viewportScaled() {
    return this.viewport.scaled;
  }
  get editMode() {
    return this.modeManager.curMode;
  }
  get subEditMode() {
    return this.modeManager.curSubEditModeName;
  }

  // ---- construction

  init(this: QCanvas, options: CanvasOptions): void {
    this.initViews(options);
    this.initCursor(options.cursorConfig);
    this.canvasOptions = options;
    const { worldWidth, worldHeight, grid } = options.viewportConfig;
    this.gridPlugin = new GridPlugin({
      width: worldWidth || DEFAULT_VIEWPORT_CONFIG.worldWidth,
      height: worldHeight || DEFAULT_VIEWPORT_CONFIG.worldHeight,
      ...grid,
    });
    this.registerPlugin(this.gridPlugin);
  }

  initViews(this: QCanvas, options: CanvasOptions): void {
    this.initApp(options.appConfig, options.renderer);
    this.initViewport(options.viewportConfig);
    this.transformer = new SelectionTransformer(this.viewport, {
      stage: this.app.stage,
      ...options.transformerConfig,
    });
    this.app.stage.addChild(this.transformer);
    this.initTextCurve(options.textCurveConfig);
    this.tempLayer = new SceneNode();
    this.tempLayer.name = 'tempLayer';
    this.tempLayer.sortableChildren = true;
    this.viewport.addChild(this.tempLayer);
    this.viewport.tempLayer = this.tempLayer;
    this.selector = new SelectionRectangle(options.selectorConfig);
    this.viewport.addChild(this.selector);
    this._accuratePointSelect = options.hitAreaConfig?.enabled ?? false;
    this.hitPadding = options.hitAreaConfig?.expansion?.padding ?? 0;
  }

  initApp(this: QCanvas, config: AppConfig = {}, renderer: CanvasOptions['renderer'] = null): void {
    const stage = new CanvasStage();
    stage.sortableChildren = true;
    stage.interactive = true;
    stage.name = stageName(this._id);
    const interaction = new CanvasInteractionManager();
    interaction.currentMode = () => this.modeManager.curSubEditMode;
    interaction.cancelGesture = () => this.cancelGesture();
    this.app = new CanvasApp(stage, interaction, renderer, config);
    this.app.on('resize', (width: number, height: number) => this.onAppResize(width, height));
    if (config.backdrop) stage.updateBg(config.backdrop, this.app.screen);
  }

  onAppResize(this: QCanvas, width: number, height: number): void {
    if (!this.viewport) return;
    const offset = this.pendingResizeOffset;
    this.pendingResizeOffset = null;
    if (offset) this.handleCanvasResize(width, height, offset);
    else
      this.resizeViewport({
        width,
        height,
        scaleMode: this.scaleMode,
        viewportWorldPadding: this.viewport.worldPadding,
      });
    for (const plugin of this.plugins) plugin.resize?.(width, height);
    this.centralAxis?.resize({ worldHeight: this.viewport.worldHeight, stageHeight: height });
    this.app.stage.resize(width, height);
    this.onStageResize.emit('onStageResize', width, height);
  }

  initViewport(this: QCanvas, config: CanvasOptions['viewportConfig']): void {
    const { screen, interaction, view, stage } = this.app;
    this.viewport = new CanvasViewport({
      screenWidth: screen.width - (config.offsetX ?? 0),
      screenHeight: screen.height - (config.offsetY ?? 0),
      interaction,
      disableOnContextMenu: true,
      view,
      divWheel: config.wheelOnView ? view : null,
      passiveWheel: false,
      stopPropagation: true,
      ...config,
    });
    this.viewport.pause = true;
    this.viewport.toWheelMode();
    stage.addChild(this.viewport);
    const follow = () => {
      if (!this.isResizing) this.transformer?.updateGroupBounds();
    };
    this.viewport.on(VIEWPORT_EVENT.ZOOMED, follow);
    this.viewport.on(VIEWPORT_EVENT.MOVED, follow);
  }

  initTextCurve(this: QCanvas, config?: Record<string, unknown>): void {
    if (!config) return;
    const handle = (this.textCurve = new TextCurveHandle(config));
    handle.init(this.transformer, this.app.view);
    handle.mount(this.app.stage);
    let actionTag: string | undefined;
    const tell = (phase: 'before' | 'after') => {
      const ids = handle.group.map(({ id }) => id);
      this.sendOperationMessage(OPERATION_TYPE.TEXT_CURVE, { addIDs: ids, removeIDs: ids }, phase, actionTag);
    };
    handle.on('textCurveUpdate', () => {
      actionTag = this.generatorRecordId();
      tell('before');
    });
    handle.on('textCurveEnd', () => {
      actionTag ??= this.generatorRecordId();
      tell('after');
      actionTag = undefined;
    });
  }

  initCursor(cursors: CanvasOptions['cursorConfig'] = []): void {
    for (const { name, url, style = 'auto' } of cursors) this.app.cursorStyles[name] = `url(${url}) ${style}`;
  }

  /** Keeps the world where it is, seen from the right and bottom edges. */
  handleCanvasResize(this: QCanvas, width: number, height: number, { rw = 0, bh = 0 } = {}): void {
    const { viewport } = this;
    const { worldWidth, worldHeight, x, y, screenWidth, screenHeight, scaled } = viewport;
    const newWidth = width || screenWidth;
    const newHeight = height || screenHeight;
    // The frame around the selection follows once, at the end.
    this.isResizing = true;
    viewport.resize(newWidth, newHeight, worldWidth, worldHeight, this.scaleMode);
    viewport.setZoom(scaled);
    const right = screenWidth - worldWidth * scaled - x - rw;
    const bottom = screenHeight - worldHeight * scaled - y - bh;
    viewport.updatePosition(newWidth - worldWidth * scaled - right, newHeight - worldHeight * scaled - bottom);
    this.isResizing = false;
    // Fitting the world into the new size has told another zoom.
    viewport.emit(VIEWPORT_EVENT.ZOOMED, { viewport });
  }

  // ---- life

  start(): void {
    this.started = true;
    this.viewport.pause = false;
    this.app.start();
  }

  stop(): void {
    this.started = false;
    this.viewport.pause = true;
    this.app.stop();
  }

  destroy(this: QCanvas): void {
    for (const plugin of [...this.plugins].reverse()) this.unRegisterPlugin(plugin);
    this.started = false;
    this.app.destroy();
    this.removeAllListeners();
  }
}

function stageName(id: string): string {
  return `(${id.slice(0, 8)})`;
}
