import type { PointLike } from '@/geometry/point';
import type { ElementRecord } from '../model/element';
import type { SceneNode } from '../scene';
import type { SceneElement } from './element';
import type { ModeOptions } from './modes';
import type { CanvasPlugin, OperationRecord } from './plugins';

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
