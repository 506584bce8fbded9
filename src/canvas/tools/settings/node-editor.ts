/**
 * Sets the stacking order and look of the node editor's graphics, with anchors ranked highest at
 * 3, handle lines lowest at 0, and colours as 0xRRGGBB numbers.
 */
export const NODE_GRAPHIC_Z_INDEX = { ANCHOR: 3, CONTROL_POINT: 2, SEGMENT: 1, HANDLE_LINE: 0 } as const;

export const PATH_GRAPHIC_COLORS = { color: 0xffffff, lineColor: 0x287cf6, hoverColor: 0x04fffd };
export const NODE_COLORS = { Point: 0x009388, Hollow: 0xffffff, ControlPoint: 0x009388 };
export const NODE_STYLE = { color: 0x009388, radius: 5, hollow: true, hollowColor: 0xffffff };
export const CONTROL_LINE_STYLE = { width: 1, color: 0xb0b2b5, alignment: 0, native: true };
