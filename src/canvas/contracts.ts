/**
 * What a canvas and its tools expect of each other. The canvas (`canvas/manager`) never imports a tool: it gets the
 * constructors as a `CanvasToolSet`. The tools reach the canvas through messages and the plug-in hooks named here.
 */
import type EventEmitter from 'eventemitter3';
import type { Matrix, MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle, RectangleLike } from '@/geometry/rectangle';
import type { CanvasElement, ElementRecord } from './model/element';
import type { HitArea, SceneInteraction, SceneNode, ScenePointerEvent } from './scene';

// ---- elements as the tools see them

export type { ElementRecord };

/** Any element on a canvas, with the members that only some kinds have. */
export interface SceneElement extends CanvasElement {
  /** The element follows a change that is going on, or one that has ended. */
  transformUpdate?(): void;
  transformCommit?(type?: string): void;
  /** Measured instead of the element's own transform and bounds. */
  getTransformerBounds?(): { transform: Matrix; localBounds: Rectangle };
  /** False keeps the element out of the smart guides' targets. */
  snapAble?: boolean;
  /** Hover on and off. */
  highlightBound?(event?: unknown): void;
  reset?(): void;
  /** The given area, or one of at least `minSize` around the local bounds. */
  addHitArea?(hitArea?: HitArea | null, minSize?: number): void;
  isFill?: boolean;
  isCompoundPath?: boolean;
  text?: string;
  /** Kinds that a drawing tool makes. */
  start?(point: PointLike, event?: ScenePointerEvent): void;
  update?(point: PointLike, event?: ScenePointerEvent): void;
  end?(point: PointLike, event?: ScenePointerEvent): void;
  done?(): void;
  editing?: boolean;
}

export interface GroupEntry {
  groupName: string;
  groupTag: string;
  visible: boolean;
  enableTransform: boolean;
  zOrder?: number;
}
export type GroupMap = Record<string, GroupEntry>;

// ---- the drawing surface

/** What a canvas needs of the page's renderer; all canvases of a page share one. */
export interface CanvasRendererLike {
  attach(host: HTMLElement): void;
  show(stage: SceneNode | null): void;
  /** Frees what is kept for a stage. */
  release(stage: SceneNode): void;
  resize(width: number, height: number): void;
  extract(node: SceneNode, options?: ExtractOptions): HTMLCanvasElement;
}
export interface ExtractOptions {
  /** The part to draw, in the node's own coordinates; its local bounds when absent. */
  region?: RectangleLike;
  /** Pixels for each unit of those coordinates. */
  resolution?: number;
  /** 0xRRGGBB; transparent when absent. */
  background?: number;
}

/** Feeds the page's pointer events into one canvas's scene and recognises gestures (`GESTURE_EVENT`). */
export interface CanvasInteractionManagerLike extends SceneInteraction {
  /** Listens to the element on which the canvas is shown; a second call replaces the first. */
  attach(view: HTMLElement): void;
  detach(): void;
  destroy(): void;
}

export interface CanvasStageLike extends SceneNode {
  bgContainer: SceneNode;
  updateBg(backdrop: string | SceneNode, size?: { width: number; height: number }): void;
  clearBg(): void;
  /** Sizes the background image only. */
  resize(width: number, height: number): void;
}

// ---- viewport

export interface Sides {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export interface ViewportOptions {
  screenWidth: number;
  screenHeight: number;
  worldWidth?: number;
  worldHeight?: number;
  worldPadding?: Partial<Sides>;
  interaction?: SceneInteraction | null;
  disableOnContextMenu?: boolean;
  divWheel?: HTMLElement | null;
  passiveWheel?: boolean;
  stopPropagation?: boolean;
  minScale?: number;
  maxScale?: number;
  fitOffsetRatio?: number;
  focusOffsetRatio?: number;
  align?: string;
  offsetX?: number;
  offsetY?: number;
  offsetRight?: number;
  offsetBottom?: number;
  isRezieAlign?: boolean;
  backgroundColor?: number;
  backgroundAlpha?: number;
  outlineNative?: boolean;
  outlineWidth?: number;
  outlineColor?: number;
  outlineAlpha?: number;
  [key: string]: unknown;
}

export interface InteractiveElementOptions {
  scope?: string | SceneElement[];
  ids?: string[];
  excludeIds?: string[];
  /** Only what may be hit at this point of the viewport, or close by. */
  near?: PointLike;
  excludeOutSide?: boolean;
  outSideRange?: RectangleLike;
  outSideTolerance?: number;
  excludeHidden?: boolean;
  excludeLock?: boolean;
  excludeNoVisiblePainted?: boolean;
}

/**
 * Events: "moved", "zoomed" `{viewport}`, "moved-end", "zoomed-end", the pointer events of the scene, the gesture
 * "DOUBLE_CLICK", and "GET_POSITION" `{x, y}` of the capture-point marker.
 */
export interface CanvasViewportLike extends SceneNode {
  readonly screenWidth: number;
  readonly screenHeight: number;
  worldWidth: number;
  worldHeight: number;
  readonly worldPadding: Sides;
  readonly worldContentWidth: number;
  readonly worldContentHeight: number;
  /** The present zoom. */
  readonly scaled: number;
  readonly minScale: number;
  readonly maxScale: number;
  readonly isDragMode: boolean;
  readonly bgLayer: SceneNode;
  readonly displayLayer: SceneNode;
  displayLayerVisible: boolean;
  tempLayer: SceneNode | null;
  readonly backgroundSprite: SceneNode | null | undefined;

  setZoom(scaled: number, center?: PointLike | boolean): void;
  updateViewportConfig(config: {
    gridVisible?: boolean;
    gridInstance?: SceneNode | null;
    backdropVisible?: boolean;
    interactive?: boolean;
    focusOffsetRatio?: number;
    isRezieAlign?: boolean;
    offsetX?: number;
    offsetY?: number;
    offsetRight?: number;
    offsetBottom?: number;
  }): void;
  setWorldPadding(padding?: Partial<Sides>): void;
  resize(screenWidth: number, screenHeight: number, worldWidth: number, worldHeight: number, align?: string): void;
  isPointInView(point: PointLike): boolean;
  getGroupBounds(elements: SceneElement[], inWorld?: boolean): Rectangle;
  align(option?: string): unknown;
  focusDisplay(elements: SceneElement[]): void;
  updatePosition(x: number, y: number): void;
  toWheelMode(wheelPan?: boolean, pinch?: boolean, wheelZoom?: boolean, center?: PointLike | null): void;
  toDragMode(): void;
  updateCursor(cursor: string): void;

  addToLayer<T extends SceneNode>(element: T): T;
  addToContainer(node: SceneNode, name?: string): void;
  getContainer(scope?: string): SceneNode;
  clearLayer(): void;
  updateInteractivedDisplay(attributes: ElementRecord): void;
  getInteractiveElements(options?: InteractiveElementOptions): SceneElement[];
  getPointClickElements(point: PointLike, candidates?: SceneElement[]): SceneElement[];
  getRegionalElements(start: PointLike, end: PointLike, candidates?: SceneElement[]): SceneElement[];
  isOutSide(element: SceneElement, range?: RectangleLike, tolerance?: number): boolean;

  updateBackgroundImage(options?: Record<string, unknown>, image?: unknown): void;
  destroyBackgroundImage(): void;
  setLocalBackgroundImage(image: unknown, options?: Record<string, unknown>): void;
  updateLocalBackgroundImage(options: Record<string, unknown>): void;
  setLocalBackdropVisible(visible: boolean): void;
  /** Shows the capture-point marker; the answer takes it away again. */
  setupAssistantEle(options: Record<string, unknown>): (confirm?: boolean) => void;
  /** Hidden canvases hear no wheel. */
  pause: boolean;
}

// ---- selection frame

export interface OrientedBoundsLike {
  innerBounds: RectangleLike;
  /** Radians. */
  rotation: number;
  center: PointLike;
  topLeft: PointLike;
  topRight: PointLike;
  bottomRight: PointLike;
  bottomLeft: PointLike;
  contains(point: PointLike): boolean;
}

export interface BoundsLike {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

/**
 * Events: "SELECT"; "transformchange" (change, flag, `{selectedJSON, fromTransformer}`); "transformcommit"
 * `{type, displays}`; "pointerMoved" (event) beside the pointer events and gestures of the scene.
 */
export interface SelectionTransformerLike extends SceneNode {
  /** Assigning replaces the selection and emits "SELECT". */
  selected: SceneElement[];
  selectedIDs: string[];
  readonly unSelected: SceneElement[];
  enableEmit: boolean;
  enableDBClick: boolean;
  isPointDown: boolean;
  pointerId: number | null | undefined;
  readonly isTranslateChange: boolean;
  readonly defaultHandleMode: string;
  rotateEnabled: boolean;
  translateEnabled: boolean;
  handleEnabled: boolean;
  wireframeEnabled: boolean;
  outWireframeEnabled: boolean;
  wireframeStyle: { color?: number; thickness?: number };
  /** In viewport units. */
  readonly worldGroupBounds: BoundsLike;
  readonly worldGroupBoundsCenter: PointLike;
  readonly groupJSON: ElementRecord;

  clear(): void;
  /** Ends what the pointer does to the frame, where it is. */
  endDrag(): void;
  setGroupSelection(groupTags: string[], groupMap: GroupMap): void;
  getGroupBounds(update?: boolean): OrientedBoundsLike;
  updateGroupBounds(rotation?: number): void;
  /** Degrees. */
  updateGroupboundsRotation(degrees: number): void;
  changeMode(mode: string): void;
  toggleEnableClearSelected(flag: boolean): void;
  toggleEnableDBClick(flag: boolean): void;
  setLimitSize(width: number, height: number): void;
  changeSelectLockRadio(flag: boolean): void;
  translateSelected(delta: { deltaX?: number; deltaY?: number }): void;
  flipSelected(flip: { flipX?: boolean; flipY?: boolean }): void;
  rotateSelected(angle: number): void;
  updateGroupSize(width?: number, height?: number, lock?: boolean): void;
  updateGroupPosition(x?: number, y?: number): void;
  updateOptions(options: Record<string, unknown>): void;
}

/** Events: "SELECT_VIEWPORT_ELEMENTS" (start, end, event), "SELECTING_VIEWPORT_ELEMENTS" (going on). */
export interface SelectionRectangleLike extends SceneNode {
  start(point: PointLike): void;
  update(point: PointLike, event?: ScenePointerEvent): void;
  end(point: PointLike, event?: ScenePointerEvent): void;
  done(): void;
  toggleActive(flag: boolean): void;
}

/** Events: "textCurveUpdate", "textCurveEnd". */
export interface TextCurveHandleLike extends SceneNode {
  readonly group: SceneElement[];
  init(transformer: SelectionTransformerLike, view: HTMLElement | null): void;
  mount(stage: SceneNode): void;
}

// ---- modes

export interface ModeConfig {
  enableAlign: boolean;
  enableBool: boolean;
  enableSelect: boolean;
  enableDisplayLayerInteractive: boolean;
}

export type ModeOptions = Record<string, any>;

/** A temporary editing state on one element; speaks on "MESSAGE_TO_MANAGER". */
export interface EditModeLike extends EventEmitter {
  readonly name: string;
  readonly modeConfig: ModeConfig;
  selectScope: string | SceneElement[];
  curPlugin?: any;
  selected: SceneElement[];
  setSelected(elements: SceneElement[]): void;
  getSelected(): SceneElement[];
  removeSelected(): void;
  selectAll?(): void;
  onDelete(): void;
  onEsc(options?: unknown): void;
  onDirection(direction: unknown): void;
  onEnter(): void;
  onCopy(): unknown;
  onCut(): unknown;
  onPaste(data: unknown): void;
  getCurModeEditDisplayId(): string | null;
  startMode?(options?: ModeOptions): void;
  updateMode?(options?: ModeOptions, previous?: ModeOptions): void;
  endMode?(options?: ModeOptions): void;
  afterUndo?(stack: unknown, record: unknown): void;
  afterRedo?(stack: unknown, record: unknown): void;
  /** Offered by the vector editor. */
  updateCurEditorPath?(data: { path?: string; points?: unknown[] }): number;
  getCurEditorPathInfo?(): { curNodes?: unknown } | undefined;
  recordSimplifyPathLog?(nodes: unknown): void;
  updateAnchorType?(type: string): void;
  toggleTools?(tool: unknown): void;
}

/** Events: `MODE_EVENT` CHANGE, EDIT_MODE_CHANGED, SUB_EDIT_MODE_CHANGED, and "MESSAGE_TO_MAIN". */
export interface ModeManagerLike extends EventEmitter {
  curMode: string | undefined;
  curSubEditMode: EditModeLike | null | undefined;
  readonly curSubEditModeName: string | undefined;
  willFinishWhenEditModeChange(mode: string): boolean;
  updateSubEditMode(
    name?: string | null,
    options?: ModeOptions,
    previousOptions?: ModeOptions,
  ): { prevModeName?: string; nextModeName?: string; modeConfig: ModeConfig };
  selectingElements(flag: unknown): void;
  removeSelected(): void;
}

// ---- arranging

export interface AlignControllerLike {
  /** True when something moved. */
  execute(command: {
    type: string;
    group: (SceneElement | SceneElement[])[];
    groupBounds: RectangleLike;
    viewport: CanvasViewportLike;
    withShiftKey?: boolean;
    isFrameSelectMode?: boolean;
  }): boolean;
}

export interface ArrayCreatorLike {
  temp: SceneElement[];
  matrixResult: string[][];
  descriptionResult: string[];
  create(type: string, records: ElementRecord[], bounds: RectangleLike, options: any): ElementRecord[][];
  appendToTemp(elements: SceneElement[]): SceneElement[];
  clearTemp(destroy?: boolean): void;
  reset(): void;
}

export interface CentralAxisOptions {
  viewportX: number;
  stageX: number;
  stageWidth: number;
  stageHeight: number;
  worldWidth: number;
  worldHeight: number;
  onUpdate(): void;
  iconOption?: { icon: string; x: number; y: number; width?: number; height?: number };
}
export interface CentralAxisLike {
  readonly axis: SceneNode;
  readonly mask: SceneNode;
  resize(size: { worldHeight: number; stageHeight: number }): void;
  clear(): void;
}

/** A colour on the line of the gradient editor, which changes the caller's list in place. */
export interface GradientLineStop {
  color: string | number;
  /** Along the line, 0 to 1. */
  ratio: number;
  alpha: number;
}

export interface BitmapBrushToolsLike {
  setOptions(surface: { canvas: HTMLCanvasElement; ctx: CanvasRenderingContext2D }): void;
  clip(corners: {
    minLocalPoint: PointLike;
    rtLocalPoint: PointLike;
    maxLocalPoint: PointLike;
    lbLocalPoint: PointLike;
  }): void;
}

// ---- what the canvas builds

/** The constructors and routines of the tools that every canvas uses; `canvas/tools/index.ts` exports them all. */
export interface CanvasToolSet {
  CanvasInteractionManager: new () => CanvasInteractionManagerLike;
  CanvasStage: new () => CanvasStageLike;
  CanvasViewport: new (options: ViewportOptions) => CanvasViewportLike;
  SelectionTransformer: new (
    viewport: CanvasViewportLike,
    options?: Record<string, unknown>,
  ) => SelectionTransformerLike;
  SelectionRectangle: new (config?: Record<string, unknown>) => SelectionRectangleLike;
  TextCurveHandle: new (config: Record<string, unknown>) => TextCurveHandleLike;
  ModeManager: new () => ModeManagerLike;
  AlignController: new () => AlignControllerLike;
  ArrayCreator: new () => ArrayCreatorLike;
  CentralAxis: new (options: CentralAxisOptions) => CentralAxisLike;
  BitmapBrushTools: new () => BitmapBrushToolsLike;
  /** The on-canvas gradient line editor. */
  GradientEditor: new (
    elements: SceneElement[],
    stops: GradientLineStop[],
    isStroke: boolean,
    viewport: CanvasViewportLike,
  ) => SceneNode;
  /** The common box of some elements at a rotation (radians), in screen coordinates. */
  calculateGroupOrientedBounds(elements: SceneNode[], rotation?: number): OrientedBoundsLike;
  /** Scales elements as one unit about the top-left corner of their box; viewport units. */
  resizeElementsToSize(
    viewport: CanvasViewportLike,
    elements: SceneElement[],
    size: { width?: number; height?: number; lockAspectRatio?: boolean },
  ): void;
}

// ---- messages between the canvas, its plug-ins and its modes

/** On "MESSAGE_TO_MAIN". The answer has arrived when `emit` returns. */
export interface CanvasRequest {
  eventName: string;
  data?: any;
  /** The plug-ins that hear the answer; all when absent. */
  source?: string | string[] | null;
}

/** On "MESSAGE_TO_PLUGIN": an answer (`result`) or a notice (`data`). */
export interface PluginMessage {
  eventName: string;
  data?: any;
  result?: any;
  [key: string]: unknown;
}

export type CreateDisplay = (type: string, options?: ElementRecord) => SceneNode | null | undefined;

/** An object that the canvas drives through these hooks. It may be an event emitter; then its messages are passed on. */
export interface CanvasPlugin {
  readonly name: string;
  readonly type?: string;
  on?(event: string, listener: (...args: any[]) => void): unknown;
  once?(event: string, listener: (...args: any[]) => void): unknown;
  emit?(event: string, ...args: any[]): unknown;
  getDisplayObject?(): SceneNode | null | undefined;
  init?(viewport: CanvasViewportLike, transformer: SelectionTransformerLike): void;
  updateKVXGlobalConf?(conf: Map<string, unknown>): void;
  initStageDisplay?(createDisplay: CreateDisplay): SceneNode | null | undefined;
  initViewportDisplay?(
    createDisplay: CreateDisplay,
  ): SceneNode | { display: SceneNode; targetContainer?: string } | null | undefined;
  onMessage?(message: PluginMessage): void;
  destroy?(): void;
  resize?(width: number, height: number): void;
  setGroupSelection?(groupTags: string[], groupMap: GroupMap): void;
  onViewportMove?(viewport: CanvasViewportLike): void;
  onViewportScale?(viewport: CanvasViewportLike): void;
  onViewportScaleEnd?(viewport: CanvasViewportLike): void;
  onViewportPointerDown?(event: ScenePointerEvent, viewport: CanvasViewportLike): void;
  onViewportPointerMove?(event: ScenePointerEvent, viewport: CanvasViewportLike): void;
  onViewportPointerUp?(event: ScenePointerEvent, viewport: CanvasViewportLike): void;
  onViewportPointerupoutside?(event: ScenePointerEvent, viewport: CanvasViewportLike): void;
  onViewportPointerCancel?(event: ScenePointerEvent, viewport: CanvasViewportLike): void;
  onViewportDoubleClick?(event: ScenePointerEvent, viewport: CanvasViewportLike): void;
  onTransformerSelect?(transformer: SelectionTransformerLike): void;
  onTransformerChange?(
    transformer: SelectionTransformerLike,
    change: { changeAttrs: unknown; selectedJSON?: ElementRecord[]; fromTransformer: boolean },
  ): void;
  onTransformerCommit?(
    transformer: SelectionTransformerLike,
    commit: { log: { id?: Promise<unknown> }; selectedJSON: ElementRecord[]; type?: string },
  ): void;
  onTransformerPointerDown?(event: ScenePointerEvent): void;
  onTransformerPointerMove?(event: ScenePointerEvent): void;
  onTransformerPointerMoved?(event: ScenePointerEvent): void;
  onTransformerPointerUp?(event: ScenePointerEvent): void;
  onSelectorEnd?(
    start: PointLike | undefined,
    end: PointLike | undefined,
    options: { enableSelectElements: boolean },
  ): void;
  updateConfig?(options: any): void;
  [member: string]: any;
}

/** A step of a canvas's history; modes add fields of their own. */
export interface OperationRecord {
  allIDs?: Set<string>;
  curIDs?: Set<string>;
  curAttributes?: Map<string, ElementRecord & { matrixByViewport?: MatrixLike }>;
  type?: string;
  mode?: string;
  subMode?: string;
  prevSelectedIDs?: string[];
  nextSelectedIDs?: string[];
  prevSelectedGroupTags?: string[];
  nextSelectedGroupTags?: string[];
  effectData?: Record<string, any>;
  /** Options for the mode that undo or redo switches to. */
  data?: ModeOptions;
  /** Called in place of the switch of modes; `skipRedraw` leaves the elements alone. */
  onUndo?(stack: unknown, record: OperationRecord): { skipRedraw?: boolean } | void;
  onRedo?(stack: unknown, record: OperationRecord): { skipRedraw?: boolean } | void;
  [key: string]: any;
}
