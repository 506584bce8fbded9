/** What the canvas, its tools and its plug-ins say to each other. */
import type { Matrix, MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { Rectangle, RectangleLike } from '@/geometry/rectangle';
import type { CanvasElement, ElementRecord } from './model/element';
import type { HitArea, SceneInteraction, SceneNode, ScenePointerEvent } from './scene';
import type { SelectionTransformer } from './tools/transformer/selection-transformer';
import type { CanvasViewport } from './tools/view/canvas-viewport';

// ---- elements as the tools see them

export type { ElementRecord };

/** Any element on a canvas, with the members that only some kinds have. */
export interface SceneElement extends CanvasElement {
  /** The element follows a change that is going on, or one that has ended. */
  transformUpdate?(): void;
  transformCommit?(type?: string): void;
  /** Kinds that are drawn anew while they are scaled: the answer gives them back the form that they have now. */
  holdForm?(): () => void;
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
  /** After a change of a text: keeps it on the point that its alignment holds. */
  applyTextAnchorFixup?(): void;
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
  /** Before `extract`: what is large in it comes without holding up the page. */
  ready?(node: SceneNode): Promise<void>;
  /** Settles at once, but for the moments in which the graphics card is away. */
  untilBack?(): Promise<void>;
  /** Throws while the graphics card is away. */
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
  view?: HTMLElement | null;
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

// ---- selection frame

export interface BoundsLike {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

// ---- modes

export interface ModeConfig {
  enableAlign: boolean;
  enableBool: boolean;
  enableSelect: boolean;
  enableDisplayLayerInteractive: boolean;
}

export type ModeOptions = Record<string, any>;

// ---- arranging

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
/** A colour on the line of the gradient editor, which changes the caller's list in place. */
export interface GradientLineStop {
  color: string | number;
  /** Along the line, 0 to 1. */
  ratio: number;
  alpha: number;
}

// ---- what the canvas does for its tools

/**
 * Comes to each plug-in with `init`. Packages ask for the same by messages. An order that fails is logged and answers
 * nothing; the tool goes on.
 */
export interface ToolCanvas {
  /** On the canvas, or among what an edit mode works on. */
  find<Kind = SceneElement>(id: string | undefined): Kind | undefined;
  /** Also what only holds elements together. */
  findNodes(ids: string[]): SceneElement[] | undefined;
  /** What a press there means. */
  hit(press: { point: PointLike; rightClick?: boolean }): SceneElement | undefined;
  /** It isn't on the canvas yet. */
  create<Kind = SceneElement>(type: string, options: ElementRecord): Kind | undefined;
  add(element: SceneNode, options?: { autoSelected?: boolean; ignoreUpdateZOrder?: boolean }): void;
  destroy(element: SceneNode, options?: { forceUploadCloud?: boolean }): void;
  /** Lists show it as it is now. */
  updateThumbnail(element: SceneNode): void;
  /** Where new elements belong. */
  currentLayer(): { layerTag?: string; layerColor?: string } | undefined;

  select(elements: readonly SceneNode[]): void;
  /** As a press does it; without an element nothing is selected. */
  pick(element: SceneElement | undefined, withGroup: boolean): void;
  /** Around what is selected. */
  showFrame(isShown: boolean): void;
  /** Of bent texts. */
  showCurveHandle(isShown: boolean): void;

  /** Makes a step of the history, with these elements as they are now. */
  record(
    elements: readonly SceneNode[],
    step: OperationRecord,
    options?: { type?: string; actionTag?: string | null },
  ): void;
  /** The same with nothing but what the step itself holds. */
  recordStep(step: OperationRecord): void;
  /** What is recorded for one action of the user carries the same id. */
  recordId(): string | undefined;

  /** Enters an edit mode, changes it or, without a name, leaves it. */
  updateEdit(mode: string | null, options?: ModeOptions): void;
  /** Leaves the edit mode, and takes the tool for selecting. */
  backToSelecting(options?: ModeOptions): void;
  /** The plug-in that edits now. Each entry into a mode may have its own. */
  editingPlugin(): any;
  /** What the machine's package brings for its own tools. */
  pluginOfMachine(name: string): unknown;
  register(plugin: CanvasPlugin): void;
  unregister(plugin: CanvasPlugin): void;
  /** All elements but this one step back, and hear no pointer; or they return. */
  setAside(isAside: boolean, except?: SceneElement): void;
  /** What snaps to what has changed. */
  refreshGuides(model?: string): void;
  /** Tells the page what an edit has changed of the selected element. It `isKnown` if each change was told at once. */
  reportEdit(changedAttrs: string, options?: { isKnown?: boolean }): void;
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
  init?(viewport: CanvasViewport, transformer: SelectionTransformer, canvas: ToolCanvas): void;
  updateKVXGlobalConf?(conf: Map<string, unknown>): void;
  initStageDisplay?(createDisplay: CreateDisplay): SceneNode | null | undefined;
  initViewportDisplay?(
    createDisplay: CreateDisplay,
  ): SceneNode | { display: SceneNode; targetContainer?: string } | null | undefined;
  onMessage?(message: PluginMessage): void;
  destroy?(): void;
  resize?(width: number, height: number): void;
  setGroupSelection?(groupTags: string[], groupMap: GroupMap): void;
  onViewportMove?(viewport: CanvasViewport): void;
  onViewportScale?(viewport: CanvasViewport): void;
  onViewportScaleEnd?(viewport: CanvasViewport): void;
  onViewportPointerDown?(event: ScenePointerEvent, viewport: CanvasViewport): void;
  onViewportPointerMove?(event: ScenePointerEvent, viewport: CanvasViewport): void;
  onViewportPointerUp?(event: ScenePointerEvent, viewport: CanvasViewport): void;
  onViewportPointerupoutside?(event: ScenePointerEvent, viewport: CanvasViewport): void;
  onViewportPointerCancel?(event: ScenePointerEvent, viewport: CanvasViewport): void;
  onViewportDoubleClick?(event: ScenePointerEvent, viewport: CanvasViewport): void;
  onTransformerSelect?(transformer: SelectionTransformer): void;
  onTransformerChange?(
    transformer: SelectionTransformer,
    change: { changeAttrs: unknown; selectedJSON?: ElementRecord[]; fromTransformer: boolean },
  ): void;
  onTransformerCommit?(
    transformer: SelectionTransformer,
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
