import EventEmitter from 'eventemitter3';
import type { PointLike } from '@/geometry/point';
import { BUILD_IN_PLUGIN_EVENT, type VECTOR_RECORD_TYPE, type VectorModel } from '../../enums';
import type { ScenePointerEvent } from '../../scene';
import { GUIDE_LINE_MESSAGE } from '../settings';
import type { AnchorPointGraphic } from './anchor-point-graphic';
import type { EditedPath } from './edited-path';
import type { Contour, PathNodeEntry, HandleSlot, NodeLog } from './path-node';
import type { PathView } from './path-view';
import type { VectorEditOptions, VectorPlugin } from './vector-plugin';
import type { SceneElement } from '../../contracts';

export interface VectorChange {
  /** The points that the step was about. */
  activeNodeTags: string[];
  updateNodes?: Record<string, NodeLog>;
  mergedNodes?: Record<string, NodeLog>;
  simplifiedNodes?: unknown;
  tools?: string;
  /** What is selected after an undo; the points of the step when absent. */
  selectedBefore?: readonly string[];
}

export interface GuideElements {
  selected: SceneElement[];
  unSelected: SceneElement[];
  extraElements: SceneElement[];
}

export interface PointRef {
  node: PathNodeEntry;
  /** Of a handle. */
  slot?: HandleSlot;
}

/** Which nodes of the path are selected, and what others hear of that. */
export abstract class NodeSelection extends EventEmitter {
  abstract readonly mode: VectorModel;
  isSelecting = false;
  isCutting = false;
  /** Where the smart guides have pulled the moving point; the next pointer event takes it. */
  adsorptionPosition: PointLike | null = null;

  constructor(
    readonly plugin: VectorPlugin,
    readonly options: VectorEditOptions,
  ) {
    super();
  }

  get path(): EditedPath {
    return this.plugin.path;
  }
  get view(): PathView {
    return this.plugin.view;
  }
  get viewport() {
    return this.plugin.viewport;
  }

  /** Takes over: at the start of an edit, and when the other operator hands its work on. */
  abstract enter(options: { selectedIds?: readonly string[]; willRecord?: boolean }): void;
  /** Leaves nothing of its own on the canvas; the path stays. */
  abstract leave(): void;
  abstract onViewportPointerDown(event: ScenePointerEvent): void;
  abstract onViewportPointerMove(event: ScenePointerEvent): void;
  abstract onViewportPointerUp(event: ScenePointerEvent): void;
  onViewportPointerCancel(event: ScenePointerEvent): void {
    this.onViewportPointerUp(event);
  }
  /** True when the pressed pointer was moving something. */
  forgetPress(): boolean {
    return false;
  }
  onViewportDoubleClick(): void {}
  onPointDoubleClick(_anchor: AnchorPointGraphic): void {}
  abstract onEsc(options?: { isHotKey?: boolean; willRecord?: boolean }): void;
  abstract elementsToGuidelinePlugin(): GuideElements;
  /** After the path has been replaced from outside. */
  afterRestore(): void {}

  /** For notices: whoever wants something of the canvas calls it. */
  send(eventName: string, data?: unknown): void {
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_MANAGER, { eventName, data });
  }

  reportEventTracking(eventName: string, data: Record<string, unknown> = {}): void {
    this.send('EVENT_TRACKING', { eventName, ...data });
  }

  changeCursor(type: string): void {
    this.viewport.updateCursor(type);
  }

  emitDataToGuideLine(): void {
    this.plugin.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: GUIDE_LINE_MESSAGE.UPDATE_ELEMENTS,
      data: this.elementsToGuidelinePlugin(),
    });
  }

  /** Leaves the edit, or changes between the pen and the node editor. */
  updateSubEditMode(mode: string | null, options: VectorEditOptions, change?: VectorChange): void {
    const { plugin } = this;
    const before = plugin.committed;
    plugin.canvas.updateEdit(mode, options);
    if (!options.willRecord || !change || !mode) return;
    plugin.committed = before;
    plugin.vectorOperator.record('MODEL_EXCHANGE', change);
  }

  /** Makes a step of everything that has changed since the last one. */
  record(action: VECTOR_RECORD_TYPE, change: VectorChange): void {
    const { selectedBefore = change.activeNodeTags, activeNodeTags, ...nodes } = change;
    this.plugin.record(
      action,
      { activeNodeTags: activeNodeTags.map(tag => this.tagOf(tag)), ...nodes },
      selectedBefore,
    );
  }

  /** Handles are named with their anchor in records. */
  protected tagOf(id: string): string {
    const handle = this.path.node(id) ? undefined : this.view.handle(id);
    return handle ? `${handle.node.value.id}_${id}` : id;
  }

  get selectedTags(): readonly string[] {
    return this.plugin.selectedTags;
  }

  get selectedDisplays(): AnchorPointGraphic[] {
    return this.selectedTags.flatMap(tag => this.view.graphic(tag) ?? []);
  }
  set selectedDisplays(graphics: readonly AnchorPointGraphic[]) {
    this.select(graphics.map(({ name }) => name!));
  }

  /** By the ids of anchors and handles; what doesn't exist is left out. */
  select(tags: readonly string[]): void {
    this.plugin.selectedTags = tags.filter(tag => this.path.node(tag) ?? this.view.handle(tag));
    this.view.showSelection(this.selectedTags);
    this.reportSelection();
  }

  reportSelection(): void {
    this.plugin.canvas.select(this.selectedDisplays);
    this.emitDataToGuideLine();
  }

  protected pointsOf(tags: readonly string[] = this.selectedTags): PointRef[] {
    return tags.flatMap((tag): PointRef[] => {
      const node = this.path.node(tag);
      const ref = node ? { node } : this.view.handle(tag);
      return ref ? [ref] : [];
    });
  }
  protected selectedNodes(): PathNodeEntry[] {
    return this.pointsOf().flatMap(({ node, slot }) => (slot === undefined ? [node] : []));
  }

  findCurActiveLinkList(): Contour[] {
    return [...new Set(this.pointsOf().flatMap(({ node }) => node.list ?? []))];
  }
}
