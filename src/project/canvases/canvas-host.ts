import type { CanvasPlugin, CanvasRendererLike, ElementRecord } from '@/canvas/contracts';
import type { RulerPluginOptions } from './registry';

/** A selection summary, or what gives one. */
export type SummaryProvider = { getData?(): ElementRecord } & ElementRecord;

export interface DisplaysAdded {
  id: string;
  data: ElementRecord[];
  fromProjectInit?: boolean;
  formHistory?: boolean;
}

/**
 * What the editor around the canvases does when they report something, and what it knows that they need. The editor
 * hands one in; the names are those of its stores' actions.
 */
export interface CanvasHost {
  readonly renderer?: CanvasRendererLike | null;
  /** The tool canvas is drawn beside that of the project, so it needs a renderer of its own. */
  makeToolRenderer?(): Promise<CanvasRendererLike>;

  // Settings
  gridColor?(): 'strong' | 'normal' | 'weak';
  gridVisible?(): boolean;
  viewType?(): string;
  accurateHitArea?(): boolean;

  // What the canvas draws itself of: handles and buttons
  transformAttrConfig?(): Record<string, unknown>;
  textCurveHandle?(): Record<string, unknown>;
  makeRuler?(size: { width: number; height: number }, options: RulerPluginOptions): CanvasPlugin;
  makeGuideLines?(): CanvasPlugin;

  /** One event for the usage statistics. */
  track?(event: string, data?: Record<string, unknown>): void;

  // Editor state
  readonly currentId?: string;
  readonly canvasName?: string;
  readonly opMode?: string;
  readonly subOpMode?: string;
  readonly isEditingMode?: boolean;
  editorOnSelected?(summary: ElementRecord): void;
  /** Place and size of the selection while it is being moved. */
  showSelectionFrame?(frame: ElementRecord): void;
  updateCurrentEditorState?(state: Record<string, unknown>): void;
  updateEditMode?(mode: string): void;
  updateSubEditMode?(change: { subEditModel?: string; otherData?: unknown }): void;
  updateTree?(): void;
  updateHoverData?(records: ElementRecord[]): void;
  updateRulerGuideActive?(active: boolean): void;
  handleNewDisplayAdd?(added: DisplaysAdded): void;
  handleNewDisplayAddDebounce?(added: DisplaysAdded): void;
  setCanvasThumbnailsDirty?(canvasIds: string[], options?: { delay?: number }): void;
  setThumbnailsDirty?(ids: string[]): void;
  removeThumbnailByIds?(ids: string[]): void;
  resetImportDisplayOffset?(): void;
  updateRadialCenter?(): void;
  /** A step for the editor's history; answers its id. */
  recordHistory?(step: {
    canvasId: string;
    title: string;
    displaysInfo: ElementRecord[];
    actionTag?: string | null;
  }): unknown;
  /** Elements of a file that this version can't show. They are kept; the user has to know. */
  tellUnreadableRecords?(canvasId: string, records: ElementRecord[]): void;
  /** Elements that had to get an id of their own: their processing settings are copied. */
  copyElementSettings?(canvasId: string, renewed: { id: string; formerId: string }[]): void;
  markProjectChanged?(): void;
  openTangentLineTool?(mode?: string): void;

  // Recovery cache, cloud, processing, machines
  cacheRefreshOfDisplayAdd?(added: DisplaysAdded): void;
  cacheRefreshOfDisplayRemove?(records: ElementRecord[]): void;
  cacheRefreshOfDisplayUpdate?(records: ElementRecord[]): void;
  cacheRefreshOfRedoUndo?(): void;
  recordDisplayAddAction?(added: DisplaysAdded): void;
  recordDisplayRemoveAction?(removed: { id: string; displayIds: string[] }): void;
  recordDisplayUpdateAction?(updated: { id: string; data: ElementRecord[] }): void;
  recordLayerUpdateAction?(canvas: { id: string }): void;
  recordGroupUpdateAction?(canvas: { id: string }): void;
  recordGuideRuleUpdateAction?(canvasId: string, data: { rulerPluginData: unknown }): void;
  handleUpdateCanvasProcessParams?(): void;
  updateParameterData?(): void;
  checkDisplayIsInArea?(): void;
  syncVarListWithCanvas?(): void;
  copyFilterCache?(records: ElementRecord[]): void;
  readonly extension?: {
    /** Makers of its canvas plug-ins, by the plug-ins' names. */
    canvasPlugin?: Record<string, { update(options: { ext: unknown }): CanvasPlugin } | undefined>;
    onElementsAdded?(records: ElementRecord[]): void;
    onElementsRemoved?(records: ElementRecord[]): void;
    onElementsSelected?(summary: ElementRecord): void;
    onElementsMoveEnd?(summary: ElementRecord): void;
  } | null;

  // Image tools on the tool canvas
  updateToolCanvasScaled?(state: { scaled: number }): void;
  updateMinZoom?(scaled: number): void;
  updateHistoryState?(state: { enableUndo: boolean; enableRedo: boolean }): void;
}

let host: CanvasHost = {};

export function provideCanvasHost(given: CanvasHost): void {
  host = given;
}

export function canvasHost(): CanvasHost {
  return host;
}
