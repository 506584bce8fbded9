import type { PathControlPointType } from '@/geometry/path-edit-data';
import type { PointLike } from '@/geometry/point';
import type { SceneElement } from '../../contracts';
import { VECTOR_CURSOR, VECTOR_TRACKING_EVENT, VectorModel } from '../../enums';
import type { ScenePointerEvent } from '../../scene';
import { AnchorPointGraphic } from './anchor-point-graphic';
import { MERGE_DISTANCE } from './edited-path';
import { removeHandle } from './path-node';
import { SegmentGraphic } from './segment-graphic';
import type { GuideElements } from './node-selection';
import { SegmentHover, type Press } from './segment-hover';

const RIGHT_BUTTON = 2;
const TOUCH_THRESHOLD = 15;
/** A finger covers more than a point. */
const FINGER_REACH = 14;
/** A hand that only clicks trembles. */
const MOUSE_THRESHOLD = 3;
const MERGE_THRESHOLD = 5;
/** A double click on an end comes before the pen takes over. */
const PEN_DELAY = 100;

/** Edits the anchors and handles of a path: selects, drags, inserts, removes and cuts. */
export class VectorEditOperator extends SegmentHover {
  // ---- pointer

  onViewportPointerDown(event: ScenePointerEvent): void {
    clearTimeout(this.penTimer);
    const isTouch = event.pointerType === 'touch';
    const { target } = event;
    const at = event.getLocalPosition(this.viewport);
    this.adsorptionPosition = null;
    if (isTouch) this.hitCheck(target, at, false);
    this.press = null;
    if (this.viewport.isDragMode || event.button === RIGHT_BUTTON) return;
    if (this.isCutting) {
      if (!isTouch) this.cuttingLine();
      return;
    }
    let pressed = target instanceof AnchorPointGraphic ? target.name : undefined;
    if (isTouch) pressed ??= this.view.pointNear(at, FINGER_REACH / this.viewport.scaled);
    if (!pressed && target instanceof SegmentGraphic) {
      if (!this.hover) this.hitCheck(target, at, false);
      pressed = this.addPointOnBezierLine();
    }
    if (!pressed) {
      this.select([]);
      return;
    }
    this.#beginPress(pressed, at, event.shiftKey);
  }

  #beginPress(tag: string, at: PointLike, isShift: boolean): void {
    const selected = this.selectedTags;
    const isHandle = !this.path.node(tag);
    let selectedThen: string[] | null = null;
    if (!selected.includes(tag)) {
      const adds = isShift && !isHandle && selected.every(other => this.path.node(other));
      this.select(adds ? [...selected, tag] : [tag]);
    } else if (isHandle) {
      selectedThen = [...selected];
      this.select([tag]);
    } else if (isShift) selectedThen = selected.filter(other => other !== tag);
    else selectedThen = [tag];

    const [point] = this.pointsOf([tag]);
    const { x, y } = this.positionOf(point);
    const offsets = new Map(
      this.selectedTags.map(other => {
        const place = this.positionOf(this.pointsOf([other])[0]);
        return [other, { x: place.x - x, y: place.y - y }];
      }),
    );
    this.press = { tag, grip: { x: x - at.x, y: y - at.y }, offsets, at, hasMoved: false, selectedThen };
    if (!isHandle) this.reportSelection();
  }

  onViewportPointerMove(event: ScenePointerEvent): void {
    if (this.viewport.isDragMode) {
      this.resetHoverStatus();
      return;
    }
    const { position, isSnapped } = this.takePosition(event);
    const isTouch = event.pointerType === 'touch';
    const press = this.press;
    if (press) {
      const travel = Math.hypot(position.x - press.at.x, position.y - press.at.y) * this.viewport.scaled;
      if (!press.hasMoved && travel <= (isTouch ? TOUCH_THRESHOLD : MOUSE_THRESHOLD)) return;
      this.#drag(press, position, isSnapped);
      return;
    }
    const { target } = event;
    if (!this.isSelecting && target instanceof SegmentGraphic) {
      this.hitCheck(target, position, !isTouch);
      return;
    }
    this.resetHoverStatus();
    const { cutting, anchorMoving, default: plain } = VECTOR_CURSOR;
    this.changeCursor(this.isCutting ? cutting : target instanceof AnchorPointGraphic ? anchorMoving : plain);
  }

  /** The pressed point stays under the pointer where it was gripped, and the others keep their distance from it. */
  #drag(press: Press, to: PointLike, isSnapped: boolean): void {
    const { grip, offsets } = press;
    const origin = isSnapped ? to : { x: to.x + grip.x, y: to.y + grip.y };
    for (const tag of this.selectedTags) {
      const offset = offsets.get(tag);
      const [point] = this.pointsOf([tag]);
      if (offset && point) this.movePoint(point, { x: origin.x + offset.x, y: origin.y + offset.y });
    }
    if (!press.hasMoved) this.resetHoverStatus();
    press.hasMoved = true;
    press.selectedThen = null;
    this.changeCursor(VECTOR_CURSOR.anchorMoving);
  }

  onViewportPointerUp(event: ScenePointerEvent): void {
    if (event.pointerType === 'touch') this.cuttingLine();
    const press = this.press;
    this.press = null;
    if (press?.hasMoved) {
      const { x, y } = event.getLocalPosition(this.viewport);
      const travel = Math.hypot(x - press.at.x, y - press.at.y) * this.viewport.scaled;
      const merges = this.selectedTags.length === 1 && travel > MERGE_THRESHOLD;
      const reach = merges ? MERGE_DISTANCE / this.viewport.scaled : 0;
      if (this.finishMove(true, reach)) this.reportEventTracking(VECTOR_TRACKING_EVENT.fusionNode);
    }
    if (!press) return;
    // The canvas takes a tap on a segment for one beside the drawing, and clears what it knew to be selected.
    if (!press.hasMoved) this.select(press.selectedThen ?? this.selectedTags);
    this.penTimer = setTimeout(() => this.#drawOnFromFreeEnd(), PEN_DELAY);
  }

  override forgetPress(): boolean {
    const hasMoved = !!this.press?.hasMoved;
    this.press = null;
    return hasMoved;
  }

  #drawOnFromFreeEnd(): void {
    const id = this.plugin.vectorOperator === this && this.selectedFreeEnd()?.value.id;
    if (id) this.toModel(VectorModel.ADD, true, { activeNodeTags: [id] }, [id]);
  }

  /** Between a corner and a smooth anchor. */
  override onPointDoubleClick({ name }: AnchorPointGraphic): void {
    clearTimeout(this.penTimer);
    const node = this.path.node(name);
    if (!node || this.isCutting) return;
    const isSmooth = node.value.cpType === 'MIRROR_ANGLE_AND_LENGTH';
    const type: PathControlPointType = isSmooth ? 'STRAIGHT' : 'MIRROR_ANGLE_AND_LENGTH';
    if (isSmooth) {
      for (const slot of [0, 1] as const) removeHandle(node, slot);
      this.view.redraw(node);
      const activeNodeTags = [...this.selectedTags];
      this.select(activeNodeTags);
      this.record('UPDATE', { activeNodeTags, updateNodes: this.path.logs([node]) });
    } else {
      if (!this.selectedTags.includes(name!)) this.select([name!]);
      this.changeSelectedPointType(type);
    }
    this.reportNodeType(type);
  }

  override onViewportDoubleClick(): void {
    if (!this.isCutting) this.onEsc();
  }

  onEsc({ isHotKey = false }: { isHotKey?: boolean } = {}): void {
    if (isHotKey && this.selectedTags.length) this.select([]);
    else this.updateSubEditMode(null, { saveChanged: true, willRecord: true });
  }

  elementsToGuidelinePlugin(): GuideElements {
    const pressed = this.press && this.view.graphic(this.press.tag);
    const selected = pressed ? [pressed] : this.selectedDisplays;
    return {
      selected: selected as SceneElement[],
      unSelected: this.otherAnchors(this.selectedDisplays),
      extraElements: this.otherElements(),
    };
  }
}
