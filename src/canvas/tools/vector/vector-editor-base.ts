import type { PathControlPointType } from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import type { SceneElement } from '../../contracts';
import { SUB_EDIT_MODE, VECTOR_CURSOR, VECTOR_TRACKING_EVENT, type VectorModel } from '../../enums';
import type { ScenePointerEvent } from '../../scene';
import { AlignController } from '../align';
import type { AnchorPointGraphic } from './anchor-point-graphic';
import { SAME_PLACE, type ContourSnapshot } from './edited-path';
import { changeNodeType, logNode, moveHandle, moveNode, removeHandle, type PathNodeEntry } from './path-node';
import { NodeSelection, type VectorChange, type PointRef } from './node-selection';

/** What undo and redo bring back: the path, what was selected of it, and who was at work. */
export interface VectorState {
  mode: VectorModel;
  contours: ContourSnapshot;
  selected: readonly string[];
  tools?: string;
}

const alignController = new AlignController();

/** What the pen and the node editor share: selecting, moving, aligning and removing points, and recording it. */
export abstract class VectorEditorBase extends NodeSelection {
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
    const rest = [...this.view.pointGraphicMap.values()].filter(anchor => !moving.includes(anchor));
    return rest;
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
