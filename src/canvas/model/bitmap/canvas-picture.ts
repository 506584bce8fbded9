import { SpriteNode } from '../../scene';
import { ElementOf } from '../element';

/** A picture with a record, and none of a bitmap's settings. */
export class CanvasPicture extends ElementOf(SpriteNode) {
  override destroy(options?: unknown): void {
    const { picture } = this;
    super.destroy(options);
    picture?.destroy();
  }
}
