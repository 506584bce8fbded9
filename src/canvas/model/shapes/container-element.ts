import { SceneNode } from '../../scene';
import { ElementOf } from '../element';

/** An element that is made of other nodes. */
export class ContainerElement extends ElementOf(SceneNode) {
  done(): void {
    throw new Error('Method not implemented.');
  }

  clear(): void {
    for (const child of this.children) (child as { clear?(): void }).clear?.();
  }
}
