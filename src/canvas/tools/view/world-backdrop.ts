/*
 * Paints one filled and outlined rectangle from the node's own origin and returns that node. A
 * node passed in keeps its place in the scene, while a newly made one still has to be added by the
 * caller.
 */
import { GraphicsNode } from '../../scene';

export interface BackdropStyle {
  backgroundColor: number;
  backgroundAlpha: number;
  outlineWidth: number;
  outlineNative: boolean;
  outlineColor: number;
  outlineAlpha: number;
}

/** The work area's surface; its outline lies inside. A given node is drawn anew. */
export function createWorldBackdrop(
  width: number,
  height: number,
  style: BackdropStyle,
  backdrop = new GraphicsNode(),
): GraphicsNode {
  backdrop.name = 'BACKDROP';
  return backdrop
    .clear()
    .lineStyle({
      width: style.outlineWidth,
      native: style.outlineNative,
      color: style.outlineColor,
      alpha: style.outlineAlpha,
      alignment: 0,
    })
    .beginFill(style.backgroundColor, style.backgroundAlpha)
    .drawRect(0, 0, width, height)
    .endFill();
}
