import EventEmitter from 'eventemitter3';
import type { PathControlPointType } from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import type { SceneElement } from '../../contracts';
import {
  BUILD_IN_PLUGIN_EVENT,
  SUB_EDIT_MODE,
  VECTOR_CURSOR,
  VECTOR_TRACKING_EVENT,
  type VECTOR_RECORD_TYPE,
  type VectorModel,
} from '../../enums';
import type { ScenePointerEvent } from '../../scene';
import { AlignController } from '../align';
import { GUIDE_LINE_MESSAGE } from '../settings';
import type { AnchorPointGraphic } from './anchor-point-graphic';
import { SAME_PLACE, type ContourSnapshot, type EditedPath } from './edited-path';
import {
  changeNodeType,
  logNode,
  moveHandle,
  moveNode,
  removeHandle,
  type Contour,
  type HandleSlot,
  type NodeLog,
  type PathNodeEntry,
} from './path-node';
import type { PathView } from './path-view';
import type { VectorEditOptions, VectorPlugin } from './vector-plugin';

/** What undo and redo bring back: the path, what was selected of it, and who was at work. */
export interface VectorState {
  mode: VectorModel;
  contours: ContourSnapshot;
  selected: readonly string[];
  tools?: string;
}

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

interface PointRef {
  node: PathNodeEntry;
  /** Of a handle. */
  slot?: HandleSlot;
}

const alignController = new AlignController();

/** What the pen and the node editor share: selecting, moving, aligning and removing points, and recording it. */
export abstract class VectorEditorBase extends EventEmitter {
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

  // ---- messages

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

  // ---- selection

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

  // ---- moving

  protected movePoint({ node, slot }: PointRef, to: PointLike): void {
    if (slot === undefined) moveNode(node, to);
    else moveHandle(node, slot, to);
    this.view.redraw(node);
  }

  protected positionOf({ node, slot }: PointRef): PointLike {
    return slot === undefined ? node.value.position : node.value.controlPoints[slot]!;
  }

  /** By the arrow keys. */
  translateDisplays({ deltaX = 0, deltaY = 0 }: { deltaX?: number; deltaY?: number }): void {
    const points = this.pointsOf();
    if (!points.length) return;
    for (const point of points) {
      const { x, y } = this.positionOf(point);
      this.movePoint(point, { x: x + deltaX, y: y + deltaY });
    }
    this.finishMove(true);
    this.afterRestore();
  }

  /** Coordinates typed into a panel. While they are, nothing is joined that a half-typed number meets. */
  updateDisplayObjectsAttributes(
    { x, y }: { x?: number; y?: number },
    { willRecord = false }: { willRecord?: boolean } = {},
  ): void {
    const points = this.pointsOf();
    if (!points.length || (x === undefined && y === undefined)) return;
    for (const point of points) {
      const old = this.positionOf(point);
      this.movePoint(point, { x: x ?? old.x, y: y ?? old.y });
    }
    if (willRecord) this.finishMove(true, SAME_PLACE);
    else this.select(this.selectedTags);
  }

  align(type: string): void {
    const nodes = this.selectedNodes();
    const group = nodes.map(({ value }) => this.view.graphic(value.id)!);
    if (!group.length) return;
    const measure = (elements: SceneElement[]) => {
      const places = elements.map(({ worldTransform: { tx, ty } }) => [tx, ty] as const);
      const [left, top] = [0, 1].map(axis => Math.min(...places.map(place => place[axis])));
      const [right, bottom] = [0, 1].map(axis => Math.max(...places.map(place => place[axis])));
      return new Rectangle(left, top, right - left, bottom - top);
    };
    const command = { type, group, groupBounds: measure(group), viewport: this.viewport, cusCalcGroupBounds: measure };
    if (!alignController.execute(command)) return;
    for (const node of nodes) {
      const { x, y } = this.view.graphic(node.value.id)!;
      this.movePoint({ node }, { x, y });
    }
    this.finishMove(true, SAME_PLACE);
  }

  /** Joins what is nearer to each other than `reach` now; answers whether anything was. */
  protected finishMove(willRecord: boolean, reach = 0): boolean {
    const activeNodeTags = [...this.selectedTags];
    const mergedNodes = reach ? this.path.mergeOverlapping(this.selectedNodes(), reach) : {};
    const hasMerged = Object.keys(mergedNodes).length > 0;
    if (hasMerged) this.view.sync();
    this.select(activeNodeTags);
    const updateNodes = this.path.logs(this.pointsOf().map(({ node }) => node));
    if (willRecord) this.record('UPDATE', { activeNodeTags, updateNodes, mergedNodes });
    else this.plugin.commitContours();
    return hasMerged;
  }

  // ---- types and removal

  /** Ties the handles of the selected anchors. */
  changeSelectedPointType(type: PathControlPointType, willRecord = true): void {
    const nodes = [...new Set(this.pointsOf().map(({ node }) => node))];
    if (!nodes.length) return;
    for (const node of nodes) {
      changeNodeType(node, type);
      this.view.redraw(node);
    }
    const activeNodeTags = nodes.map(({ value }) => value.id);
    this.select(activeNodeTags);
    if (willRecord) this.record('UPDATE', { activeNodeTags, updateNodes: this.path.logs(nodes) });
  }

  removeSelectedGraphics(): void {
    this.removePoints(this.selectedTags);
  }

  /** Removes anchors, whose neighbours are joined, and handles. One neighbour becomes the selection. */
  protected removePoints(tags: readonly string[]): void {
    const points = this.pointsOf(tags);
    if (!points.length) return;
    const activeNodeTags = tags.map(tag => this.tagOf(tag));
    const updateNodes = Object.fromEntries(points.map(({ node }) => [node.value.id, logNode(node)]));
    const removed = new Set(points.flatMap(({ node, slot }) => (slot === undefined ? [node] : [])));
    const [first] = points;
    let next: PathNodeEntry | null | undefined = first.slot === undefined ? first.node.prev : first.node;
    while (next && removed.has(next) && next !== first.node) next = next.prev;
    if (!next || removed.has(next))
      next = [...removed].flatMap(node => node.next ?? []).find(node => !removed.has(node));
    for (const { node, slot } of points)
      if (slot === undefined) this.path.remove(node);
      else removeHandle(node, slot);
    this.view.sync();
    this.select(next ? [next.value.id] : []);
    this.plugin.record('DELETE', { activeNodeTags, updateNodes }, tags);
  }

  toggleCutting(on: boolean): void {
    this.isCutting = on;
    if (on) this.select([]);
    this.changeCursor(on ? VECTOR_CURSOR.cutting : VECTOR_CURSOR.default);
  }

  // ---- from the canvas's point of view

  /** A free end that alone is selected can be drawn on from. */
  protected selectedFreeEnd(): PathNodeEntry | undefined {
    const [point, ...others] = this.pointsOf();
    if (!point || others.length || point.slot !== undefined) return undefined;
    const { node } = point;
    return node.list && !node.list.isClosed && (!node.prev || !node.next) ? node : undefined;
  }

  protected takePosition(event: ScenePointerEvent): { position: PointLike; isSnapped: boolean } {
    const snapped = this.adsorptionPosition;
    this.adsorptionPosition = null;
    return { position: snapped ?? event.getLocalPosition(this.viewport), isSnapped: !!snapped };
  }

  protected otherAnchors(moving: readonly AnchorPointGraphic[]): SceneElement[] {
    return [...this.view.pointGraphicMap.values()].filter(anchor => !moving.includes(anchor));
  }
  protected otherElements(): SceneElement[] {
    return this.viewport.getInteractiveElements().filter(element => element !== this.plugin.getEditorOriginDisplay());
  }

  protected reportNodeType(type: PathControlPointType): void {
    this.reportEventTracking(VECTOR_TRACKING_EVENT.anchorTypeChanged, { type });
  }

  protected toModel(mode: VectorModel, willRecord: boolean, change: VectorChange, selectedIds?: string[]): void {
    const options = { mode, willRecord, ...(selectedIds && { selectedIds }) };
    this.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, options, change);
  }
}
