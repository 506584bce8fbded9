/*
 * Draws guide segments as lines and writes a length beside those in the distance colour. One
 * createLine call puts its segments into a single graphics node and adds their labels next to it.
 * Earlier calls' drawings stay until clear, so a new set needs clear first; after a change of
 * zoom, updateTextScale resizes the labels alone.
 */
import type { GUIDE_SNAPPER_DEFAULTS } from '../../defaults';
import { GraphicsNode, LabelNode, SceneNode } from '../../scene';
import { GuideLineDirection } from '../settings';
import type { GuideSegment } from './guide-lines';

export type GuideLook = Pick<
  typeof GUIDE_SNAPPER_DEFAULTS,
  'distanceLineColor' | 'pixelPerUnit' | 'fractionDigits' | 'unit' | 'fontSize' | 'fontColor'
>;

/** The guides that show at the moment, with the distances that they measure. */
export class DrawnGuides extends SceneNode {
  constructor(name: string) {
    super();
    this.name = name;
    this.interactiveChildren = false;
  }

  createLine(segments: readonly GuideSegment[], direction: GuideLineDirection, look: GuideLook, zoom: number): void {
    // Keeps an empty graphics node from being added.
    if (!segments.length) return;
    const lines = this.addChild(new GraphicsNode());
    for (const segment of segments) {
      const { min, max, coordinate, color } = segment;
      lines.lineStyle({ width: 1, color, native: true });
      if (direction === GuideLineDirection.HORIZONTAL) lines.moveTo(min, coordinate).lineTo(max, coordinate);
      else lines.moveTo(coordinate, min).lineTo(coordinate, max);
      lines.finishPath();
      if (color === look.distanceLineColor) this.addChild(distanceText(segment, direction, look)).scale.set(1 / zoom);
    }
  }

  /** Labels keep their size on the screen. */
  updateTextScale(zoom: number): void {
    // The floor of 0.25 limits the enlargement to 4: at zoom 0.1 a label gets scale 4, not 10.
    for (const child of this.children) if (child instanceof LabelNode) child.scale.set(1 / Math.max(zoom, 0.25));
  }

  clear(): void {
    for (const child of this.removeChildren()) child.destroy();
  }
}

function distanceText(
  { min, max, coordinate }: GuideSegment,
  direction: GuideLineDirection,
  { pixelPerUnit, fractionDigits, unit, fontSize, fontColor }: GuideLook,
): LabelNode {
  // With min 10, max 110, 10 pixels per unit and one decimal, the number reads 10.0.
  const text = `${((max - min) / pixelPerUnit).toFixed(fractionDigits)} ${unit}`;
  const label = new LabelNode(text, { fontSize, fill: fontColor });
  const { width, height } = label.size;
  const middle = (min + max) / 2;
  if (direction === GuideLineDirection.HORIZONTAL) {
    // The pivot is the label's bottom centre, so it stays on the line's middle at whatever scale.
    label.pivot.set(width / 2, height);
    label.position.set(middle, coordinate);
  } else {
    label.pivot.set(width, height / 2);
    label.position.set(coordinate, middle);
  }
  return label;
}
