import type { MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import type { ElementRecord } from '../model/element';
import type { SceneNode, ScenePointerEvent } from '../scene';
import type { SelectionTransformer } from '../tools/transformer/selection-transformer';
import type { CanvasViewport } from '../tools/view/canvas-viewport';
import type { GroupMap } from './element';
import type { ModeOptions } from './modes';
import type { ToolCanvas } from './tool-canvas';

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
