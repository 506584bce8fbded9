/*
 * Builds one node holding a filled, outlined rectangle that runs from the node's own origin to the
 * given width and height, with its look taken from the style record.
 */
import { GraphicsNode } from '../scene';

export interface BackdropStyle {
  backgroundColor: number;
  backgroundAlpha: number;
  outlineWidth: number;
  outlineNative: boolean;
  outlineColor: number;
  outlineAlpha: number;
}

/** The work area's surface; its outline lies inside. */
export function createWorldBackdrop(width: number, height: number, style: BackdropStyle): GraphicsNode {
  const backdrop = new GraphicsNode();
  backdrop.name = 'BACKDROP';
  // Line and fill are set before drawRect, which is given no style itself; the result of endFill
  // is what callers receive.
  return backdrop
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
