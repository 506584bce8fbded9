import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord } from '../../model/element';
import { QGraphic } from '../../model/graphic';
import { type SceneNode, ShapePath } from '../../scene';
import { NODE_COLORS, NODE_GRAPHIC_Z_INDEX, NODE_STYLE, VECTOR_DRAW_PLUGIN_CONFIG } from '../settings';
import type { PathNodeEntry } from './path-node';

const circles = new Map<number, ShapePath>();

const CORNERS = 16;

/** A path may have thousands of anchors: all share their outline, which is as round as a few pixels can show. */
function circle(radius: number): ShapePath {
  const known = circles.get(radius);
  if (known) return known;
  const angles = Array.from({ length: CORNERS }, (_, i) => (i / CORNERS) * Math.PI * 2);
  const made = new ShapePath().polygon(angles.flatMap(angle => [Math.cos(angle) * radius, Math.sin(angle) * radius]));
  circles.set(radius, made);
  return made;
}

type PointKind = typeof DISPLAY_TYPE.ANCHOR_POINT | typeof DISPLAY_TYPE.CONTROL_POINT;

/** An anchor (round) or a handle (square) of the path that is being edited; selected ones are solid. */
export class AnchorPointGraphic extends QGraphic {
  effectData: { node: PathNodeEntry } | null = null;
  #isSelected: boolean | undefined;
  #reach = 0;

  constructor(name: string, type: PointKind = DISPLAY_TYPE.ANCHOR_POINT) {
    super();
    this.name = name;
    this.id = name;
    this.type = type;
    const { ANCHOR, CONTROL_POINT } = NODE_GRAPHIC_Z_INDEX;
    this.zIndex = type === DISPLAY_TYPE.ANCHOR_POINT ? ANCHOR : CONTROL_POINT;
    this.refresh();
  }

  get isAnchor(): boolean {
    return this.type === DISPLAY_TYPE.ANCHOR_POINT;
  }

  /** Whether a point of the parent's coordinates lies in the square around all that can be hit. */
  isNear({ x, y }: PointLike): boolean {
    const reach = this.#reach * this.scale.x;
    return Math.abs(x - this.x) <= reach && Math.abs(y - this.y) <= reach;
  }

  /** Keeps its size on the screen. */
  place(position: PointLike, zoom: number): void {
    this.position.copyFrom(position);
    this.scale.set(1 / zoom);
  }

  refresh(isSelected = false): void {
    if (isSelected === this.#isSelected) return;
    this.#isSelected = isSelected;
    this.clear();
    if (this.isAnchor) this.#drawAnchor(!isSelected);
    else this.#drawControlPoint(!isSelected);
    this.endFill();
  }

  #drawAnchor(hollow: boolean): void {
    const { radius = NODE_STYLE.radius, hitArea } = VECTOR_DRAW_PLUGIN_CONFIG.circleAnchorConf;
    this.beginFill(NODE_COLORS.Point).drawShape(circle(radius));
    if (hollow) this.beginFill(NODE_COLORS.Hollow).drawShape(circle(radius - 2));
    const reach = (this.#reach = hitArea || radius);
    this.hitArea = { contains: (x, y) => Math.hypot(x, y) <= reach };
  }

  #drawControlPoint(hollow: boolean): void {
    const { w, h, hitAreaW = w, hitAreaH = h } = VECTOR_DRAW_PLUGIN_CONFIG.rectAnchorConf;
    // Points lie in the middle of a pixel, sharp edges between two.
    const [left, top] = [Math.floor(-w / 2) - 0.5, Math.floor(-h / 2) - 0.5];
    this.beginFill(NODE_COLORS.ControlPoint).drawRect(left, top, w, h);
    if (hollow) this.beginFill(NODE_COLORS.Hollow).drawRect(left + 1, top + 1, w - 2, h - 2);
    this.hitArea = new Rectangle(-hitAreaW / 2, -hitAreaH / 2, hitAreaW, hitAreaH);
    this.#reach = Math.max(hitAreaW, hitAreaH) / 2;
  }

  override toJSON(container?: SceneNode | null, options?: Record<string, unknown>): ElementRecord {
    const cpType = this.effectData?.node.value.cpType ?? 'STRAIGHT';
    return { ...super.toJSON(container, options), cpType, x: this.x, y: this.y };
  }

  override highlightBound(): void {}
  override reset(): void {}
}
