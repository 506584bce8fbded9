/*
 * Holds a text with its style and works out their box only when asked. A change drops the kept
 * size and reports changed content, so the next reader of the size measures anew. Bounds and hit
 * tests share that box, whose upper left corner is the node's own origin.
 */
import type { Bounds } from '@/geometry/bounds';
import type { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { Change } from './change';
import { SceneNode } from './scene-node';

export interface LabelStyle {
  fontSize: number;
  fontFamily: string;
  fontWeight: string;
  /** 0xRRGGBB. */
  fill: number;
  align: 'left' | 'center' | 'right';
}

export type LabelMeasure = (text: string, style: LabelStyle) => { width: number; height: number };

/** Short interface text on the canvas: ruler numbers, distances, hints. Elements of the user's are no labels. */
export class LabelNode extends SceneNode {
  /** The page sets a measure with its own fonts; without one, widths are estimated. */
  static measure: LabelMeasure = (text, { fontSize }) => ({
    width: Math.max(...text.split('\n').map(line => line.length)) * fontSize * 0.56,
    height: text.split('\n').length * fontSize * 1.2,
  });

  #text: string;
  #style: LabelStyle;
  /**
   * Null until someone asks. Replacing the static measure doesn't clear it, so set the measure
   * before sizes are read.
   */
  #size: { width: number; height: number } | null = null;

  constructor(text = '', style: Partial<LabelStyle> = {}) {
    super();
    this.#text = text;
    this.#style = {
      fontSize: 12,
      fontFamily: "'Inter Variable', sans-serif",
      fontWeight: '400',
      fill: 0,
      align: 'left',
      ...style,
    };
  }

  get text() {
    return this.#text;
  }
  set text(value: string) {
    const text = String(value);
    if (text === this.#text) return;
    this.#text = text;
    this.#changed();
  }

  get style(): Readonly<LabelStyle> {
    return this.#style;
  }
  /**
   * Merges into a new object and, unlike the text setter, reports even when the values are equal.
   */
  setStyle(style: Partial<LabelStyle>): void {
    this.#style = { ...this.#style, ...style };
    this.#changed();
  }

  /**
   * By the estimate, lines of 2 and 3 characters at size 12 give 3 × 12 × 0.56 = 20.16 by 2 × 12 ×
   * 1.2 = 28.8.
   */
  get size() {
    return (this.#size ??= LabelNode.measure(this.#text, this.#style));
  }

  #changed(): void {
    this.#size = null;
    this.invalidate(Change.Content);
  }

  override addContentBounds(bounds: Bounds, matrix?: Matrix): void {
    if (this.#text) bounds.addFrame(0, 0, this.size.width, this.size.height, matrix);
  }

  /**
   * The right and bottom edges lie outside.
   */
  override containsPoint({ x, y }: PointLike): boolean {
    return x >= 0 && y >= 0 && x < this.size.width && y < this.size.height;
  }
}
