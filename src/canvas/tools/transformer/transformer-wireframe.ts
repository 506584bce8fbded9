/*
 * Draws the frame's boxes, dashed lines and nearly invisible hit zones, and finds the zone under a
 * pointer. Bounds come in as oriented boxes, whose corners are projected to the owner's local
 * coordinates before drawing. Tolerances, flags and anchors are read from the owner at each call,
 * so the rotation zones need anchors that it has already placed. Shapes use the line and fill set
 * by earlier calls unless a method sets its own.
 */
import type { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { GraphicsNode, type SceneNode } from '../../scene';
import { BOX_ROTATION_ZONE_SHAPES, HANDLE_CURSORS, ROTATION_ZONES } from './handle-table';
import { OrientedBounds } from './oriented-bounds';

export interface WireframeOwner extends SceneNode {
  boxScalingEnabled: boolean;
  boxScalingTolerance: number;
  boxRotationEnabled: boolean;
  boxRotationTolerance: number;
  readonly handleAnchors: Record<string, PointLike>;
  getGroupBounds(update?: boolean): OrientedBounds;
  projectToLocal(point: PointLike, out?: PointLike): PointLike;
}

/** Seen by the pointer, not by the eye. */
export const INVISIBLE = 0.0001;
const CORNER_REACH = 1.45;
const DASH = 5;
/** Screen pixels around the frame that belong to it. */
const GRIP = 3;

/** Upright lines are sharp only in the middle of a pixel. */
export function sharpPoint({ x, y }: PointLike, { rotation }: OrientedBounds): PointLike {
  // The sine of twice the angle is 0 at each quarter turn, so boxes at 90 or 180 degrees count as
  // upright; there 10.3 becomes 10.5. Turned boxes keep their exact points.
  const isUpright = Math.abs(Math.sin(2 * rotation)) < 1e-6;
  return isUpright ? { x: Math.round(x) + 0.5, y: Math.round(y) + 0.5 } : { x, y };
}

/** Draws a frame's outlines and hit zones, and tells in which zone a point lies. */
export class TransformerWireframe extends GraphicsNode {
  wireframeEnabled = true;
  readonly boxScalingHandles: GraphicsNode[];

  constructor(private readonly transformer: WireframeOwner) {
    super();
    // The order matches the hull's sides, clockwise from the top: drawBoxScalingTolerance pairs
    // strip and side by index.
    this.boxScalingHandles = (['topCenter', 'middleRight', 'bottomCenter', 'middleLeft'] as const).map(name => {
      const strip = this.addChild(new GraphicsNode());
      strip.interactive = true;
      strip.cursor = HANDLE_CURSORS[name];
      return strip;
    });
  }

  projectToLocal(point: PointLike, out?: PointLike): PointLike {
    return this.transformer.projectToLocal(point, out);
  }

  hitHandleType(bounds: OrientedBounds, projection: Matrix, globalPoint: PointLike): string | null {
    // The hull is in the bounds' units, so the pointer is taken there first. Scaling is checked
    // before rotation and wins where both would match.
    const point = projection.applyInverse(globalPoint);
    const [topLeft, topRight, bottomRight, bottomLeft] = bounds.hull;
    const { boxScalingEnabled, boxScalingTolerance, boxRotationEnabled, boxRotationTolerance } = this.transformer;
    const to = (a: PointLike, b: PointLike) => distancePointToLine(point, a, b);
    if (boxScalingEnabled) {
      const zone = nearest([
        ['topCenter', to(topLeft, topRight) * projection.d],
        ['middleLeft', to(topLeft, bottomLeft) * projection.a],
        ['middleRight', to(topRight, bottomRight) * projection.a],
        ['bottomCenter', to(bottomLeft, bottomRight) * projection.d],
      ]);
      if (zone[1] < boxScalingTolerance) return zone[0];
    }
    // Inside the box a corner does not rotate. With a tolerance of 20, the reach outside is 29
    // from the nearest corner.
    if (boxRotationEnabled && !bounds.contains(point)) {
      const corners = [topLeft, topRight, bottomLeft, bottomRight];
      const zone = nearest(
        ROTATION_ZONES.map((name, i) => [name, Math.hypot(corners[i].x - point.x, corners[i].y - point.y)]),
      );
      if (zone[1] < CORNER_REACH * boxRotationTolerance) return zone[0];
    }
    return null;
  }

  #grown({ innerBounds, rotation }: OrientedBounds, by: number): PointLike[] {
    // Works on a copy, so the caller's bounds stay as they are. A negative amount shrinks the box.
    const other = new OrientedBounds();
    other.innerBounds.copyFrom(innerBounds).pad(by);
    other.rotation = rotation;
    return other.hull.map(corner => this.projectToLocal(corner));
  }

  /** Takes the pointer on the frame's edge, too: all of a line's frame is edge. */
  drawGrip(bounds: OrientedBounds): void {
    const { currentLine } = this;
    // Draws without a line and then restores the old one, which the frame needs for the visible
    // box that follows.
    this.lineStyle(0).drawPolygon(this.#grown(bounds, GRIP)).lineStyle(currentLine);
  }

  drawBounds(bounds: OrientedBounds): void {
    if (this.wireframeEnabled)
      this.drawPolygon(bounds.hull.map(corner => sharpPoint(this.projectToLocal(corner), bounds)));
  }

  drawDashedBounds(bounds: OrientedBounds): void {
    const hull = bounds.hull.map(corner => this.projectToLocal(corner));
    hull.forEach((corner, i) => this.drawDashedLine(corner, hull[(i + 1) % 4]));
  }

  drawDashedLine(from: PointLike, to: PointLike): void {
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    const at = (distance: number): [number, number] => [
      from.x + ((to.x - from.x) * distance) / length,
      from.y + ((to.y - from.y) * distance) / length,
    ];
    this.lineStyle(0.666, 0);
    // A line of 12 gets dashes from 0 to 5 and from 10 to 12. At length 0 the loop does not run,
    // so nothing is divided by zero.
    for (let offset = 0; offset < length; offset += 2 * DASH)
      this.moveTo(...at(offset)).lineTo(...at(Math.min(offset + DASH, length)));
  }

  drawBoxScalingTolerance(bounds: OrientedBounds, tolerance = this.transformer.boxScalingTolerance): void {
    // The strips straddle the edge: a tolerance of 4 reaches 4 inwards and 6 outwards.
    const inner = this.#grown(bounds, -tolerance);
    const outer = this.#grown(bounds, 1.5 * tolerance);
    this.boxScalingHandles.forEach((strip, i) => {
      // Wraps round, so the last strip joins the bottom left corner to the top left one.
      const next = (i + 1) % 4;
      strip.clear().beginFill(0xffffff, INVISIBLE).drawPolygon([inner[i], outer[i], outer[next], inner[next]]);
    });
  }

  drawBoxRotationTolerance(): void {
    const { boxRotationTolerance, handleAnchors } = this.transformer;
    const { rotation } = this.transformer.getGroupBounds();
    const size = 2 * boxRotationTolerance;
    const cos = Math.cos(rotation) * size;
    const sin = Math.sin(rotation) * size;
    BOX_ROTATION_ZONE_SHAPES.forEach((shape, i) => {
      const anchor = handleAnchors[ROTATION_ZONES[i]];
      // Scales and turns each zone's outline about its corner. With a tolerance of 10 and no
      // rotation, the shape point (1, 0) lies 20 to the right of the anchor; at 90 degrees it lies
      // 20 below.
      this.drawPolygon(shape.map(([x, y]) => ({ x: anchor.x + x * cos - y * sin, y: anchor.y + x * sin + y * cos })));
    });
  }
}

/** The first of the smallest. */
function nearest(distances: [string, number][]): [string, number] {
  // The strict comparison keeps the earlier entry on a tie. The list must not be empty, or reduce
  // throws.
  return distances.reduce((best, next) => (next[1] < best[1] ? next : best));
}

/** Distance to the endless line through two points. */
function distancePointToLine({ x, y }: PointLike, a: PointLike, b: PointLike): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  // Nearly upright or level lines need one coordinate. Two equal points end here too, before the
  // division by their distance.
  if (Math.abs(dx) < 0.01) return Math.abs(x - a.x);
  if (Math.abs(dy) < 0.01) return Math.abs(y - a.y);
  // The cross product divided by the line's length: for a line from (0, 0) to (3, 4) and the point
  // (3, 0), 12 / 5 = 2.4.
  return Math.abs(dy * (x - a.x) - dx * (y - a.y)) / Math.hypot(dx, dy);
}
