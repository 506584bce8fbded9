import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import { BUILD_IN_PLUGIN_EVENT, MODE_EVENT } from '../../enums';
import { GraphicsNode, LabelNode, type ScenePointerEvent } from '../../scene';
import { GuidelineTrigger, GuideLineDirection } from '../settings';
import { mergeCoincidences, segmentsOf, type Coincidence, type GuideRecord, type GuideSegment } from './guide-lines';
import type { CanvasViewport } from '../view/canvas-viewport';
import { GuideTargets, type SnapItem } from './guide-targets';

/**
 * Draws guides where the moving items lie level with others, and pulls them onto such a place when they come near. The
 * pull is undone with the next move, so the items stay with the pointer however many guides they cross.
 */
export abstract class GuidelineSnapper extends GuideTargets {
  // ---- pointer

  onPointerdown(event: ScenePointerEvent): void {
    this.pointerdown = true;
    this.pulled = false;
    this.clickCoordinate = { x: event.global.x, y: event.global.y };
    this.targets = null;
    if (this.context) this.viewportInfo = placeOf(this.context);
    this.calDeltaToSelected();
  }

  calDeltaToSelected(): void {
    const isHovering = this.triggerModel === GuidelineTrigger.HOVER;
    const view = isHovering && this.context ? placeOf(this.context) : this.viewportInfo;
    const click = this.clickCoordinate;
    const bounds = this.worldGroupBounds;
    if (!view || !click || !bounds) return;
    this.dValue = {
      x: bounds.x - (click.x - view.x) / view.scale,
      y: bounds.y - (click.y - view.y) / view.scale,
    };
  }

  onPointerup(): void {
    this.pointerdown = false;
    this.targets = null;
    this.clear();
  }

  onObjectMoving(event: ScenePointerEvent): void {
    if (!this.isFollowing()) return;
    this.isStepping = true;
    this.isFrameStale = false;
    try {
      this.#step(event);
    } finally {
      this.isStepping = false;
      this.box = null;
    }
  }

  #step(event: ScenePointerEvent): void {
    if (this.pulled || this.container.children.length || !this.movesAfterItems) this.correctPosition(event);
    this.pulled = false;
    this.clear();
    if (!this.options.enableAdsorb) return;
    this.compareWithUnselected();
    if (this.isFrameStale) this.plugin?.transformer?.updateGroupBoundsNoDrawWireframe?.();
  }

  protected isFollowing(): boolean {
    return this.selected.length > 0 && (this.triggerModel !== GuidelineTrigger.DOWN || this.pointerdown);
  }

  /** Back to where the pointer holds the items. */
  correctPosition(event: ScenePointerEvent): void {
    const offset = this.offsetToPointer(event);
    if (offset) this.moveItems(offset.x, offset.y);
  }

  protected offsetToPointer({ global, moveDelta }: ScenePointerEvent): PointLike | null {
    const { context, dValue } = this;
    const bounds = this.worldGroupBounds;
    if (!context || !bounds) return null;
    return {
      x: (global.x + (moveDelta?.x ?? 0) - context.x) / context.scale.x + dValue.x - bounds.x,
      y: (global.y + (moveDelta?.y ?? 0) - context.y) / context.scale.y + dValue.y - bounds.y,
    };
  }

  protected canMove(item: SnapItem): boolean {
    const { groupTag } = item;
    if (groupTag.startsWith('g-') && this.selectedGroupTags.includes(groupTag))
      return !!this.groupMap[groupTag]?.enableTransform;
    return !item.lockState && item.enableTransform;
  }

  /** By a distance in the viewport's units. */
  protected moveItems(dx: number, dy: number): void {
    const { context } = this;
    if (!context || (!dx && !dy)) return;
    const matrix = new Matrix().translate(dx * context.scale.x, dy * context.scale.y);
    const moving = this.selected.filter(item => !item.destroyed && this.canMove(item));
    applyWorldMatrixToElements(moving, matrix);
    const frame = this.frameAround(moving);
    if (frame) frame.moveGroupBounds(matrix);
    else this.isFrameStale = true;
    const box = this.box;
    if (box && moving.length === this.selected.length)
      this.box = box.clone().copyFrom({ ...box, x: box.x + dx, y: box.y + dy });
    else this.box = null;
  }

  // ---- compare, pull and draw

  compareWithUnselected(drawOnly = false): void {
    const bounds = this.worldGroupBounds;
    if (!bounds) return;
    const { sHorizontal, sVertical } = this.referencePointsOf(bounds);
    const reach = this.adsorptionDistance;
    const { boxes, x, y } = (this.targets ??= this.gatherTargets());
    const { hits: onX, min: dx } = x.compare(sHorizontal, reach, this.accuracy);
    const { hits: onY, min: dy } = y.compare(sVertical, reach, this.accuracy);
    const isNear = (distance: number) => distance !== 0 && Math.abs(distance) < reach;
    if (!drawOnly && (isNear(dx) || isNear(dy))) {
      this.moveSelectedGraphical(dx, dy);
      return;
    }
    const { VERTICAL, HORIZONTAL } = GuideLineDirection;
    const vertical = onX.map(({ coordinate, target }): Coincidence => {
      const { top, bottom } = boxes[target];
      return { coordinate, min: top, max: bottom };
    });
    const horizontal = onY.map(({ coordinate, target }): Coincidence => {
      const { left, right } = boxes[target];
      return { coordinate, min: left, max: right };
    });
    this.createLine(this.createGuideLineCoordinate(this.handleCoordinate(vertical, sVertical)), VERTICAL);
    this.createLine(this.createGuideLineCoordinate(this.handleCoordinate(horizontal, sHorizontal)), HORIZONTAL);
  }

  /** Pulls the items; a distance beyond the snapper's reach counts as none. */
  moveSelectedGraphical(dx: number, dy: number): void {
    const reach = this.adsorptionDistance;
    this.moveItems(Math.abs(dx) < reach ? dx : 0, Math.abs(dy) < reach ? dy : 0);
    this.pulled = true;
    this.compareWithUnselected(true);
    this.emitAdsorptionPosition();
  }

  emitAdsorptionPosition(): void {
    const bounds = this.worldGroupBounds;
    if (!bounds) return;
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: MODE_EVENT.SELECT_ATTR_CHANGED,
      data: { attrs: bounds.center },
    });
  }

  handleCoordinate(found: readonly Coincidence[], reference: readonly number[]): GuideRecord[] {
    return mergeCoincidences(found, reference);
  }

  createGuideLineCoordinate(records: readonly GuideRecord[]): GuideSegment[] {
    return segmentsOf(records, this.options.alignLineColor, this.options.distanceLineColor);
  }

  createLine(segments: readonly GuideSegment[], direction: GuideLineDirection): void {
    if (!segments.length) return;
    const lines = this.container.addChild(new GraphicsNode());
    for (const { min, max, coordinate, color } of segments) {
      lines.lineStyle({ width: 1, color, native: true });
      if (direction === GuideLineDirection.HORIZONTAL) lines.moveTo(min, coordinate).lineTo(max, coordinate);
      else lines.moveTo(coordinate, min).lineTo(coordinate, max);
      lines.finishPath();
      if (color === this.options.distanceLineColor)
        this.container.addChild(this.distanceText(min, max, coordinate, direction));
    }
  }

  distanceText(min: number, max: number, coordinate: number, direction: GuideLineDirection): LabelNode {
    const { pixelPerUnit, fractionDigits, unit, fontSize, fontColor } = this.options;
    const text = `${((max - min) / pixelPerUnit).toFixed(fractionDigits)} ${unit}`;
    const label = new LabelNode(text, { fontSize, fill: fontColor });
    const { width, height } = label.size;
    const middle = (min + max) / 2;
    if (direction === GuideLineDirection.HORIZONTAL) {
      label.pivot.set(width / 2, height);
      label.position.set(middle, coordinate);
    } else {
      label.pivot.set(width, height / 2);
      label.position.set(coordinate, middle);
    }
    label.scale.set(1 / (this.context?.scale.x ?? 1));
    return label;
  }

  /** Labels keep their size on the screen. */
  updateTextScale(scale: number): void {
    for (const child of this.container.children)
      if (child instanceof LabelNode) child.scale.set(1 / Math.max(scale, 0.25));
  }

  clear(): void {
    for (const child of this.container.removeChildren()) child.destroy();
  }

  reset(): void {
    this.clear();
    this.selected = [];
    this.unSelected = [];
    this.clearExtraCompareTarget();
    this.pointerdown = false;
    this.dValue = { x: 0, y: 0 };
  }
}

function placeOf({ x, y, scale }: CanvasViewport) {
  return { x, y, scale: scale.x };
}
