import type { Bounds } from '@/geometry/bounds';
import type { Matrix } from '@/geometry/matrix';
import { Change } from './change';
import type { Picture } from './picture';
import { SceneNode } from './scene-node';

export interface Shading {
  /**
   * GLSL with a `main` of its own. `place` runs from 0 to 1 over the node, from its top left; what goes into `finalColor`
   * is multiplied by its opacity, as colours read from pictures are.
   */
  fragment: string;
  pictures: Readonly<Record<string, Picture | null>>;
  /** Numbers, or two to four of them. */
  values: Record<string, number | readonly number[]>;
}

/** A rectangle whose pixels the graphics card computes from pictures, by a program of the node's own. */
export class ShadedNode extends SceneNode {
  constructor(
    readonly shading: Shading,
    readonly contentWidth: number,
    readonly contentHeight: number,
  ) {
    super();
  }

  setValues(values: Shading['values']): void {
    Object.assign(this.shading.values, values);
    this.invalidate(Change.Appearance);
  }

  override addContentBounds(bounds: Bounds, matrix?: Matrix): void {
    bounds.addFrame(0, 0, this.contentWidth, this.contentHeight, matrix);
  }
}
