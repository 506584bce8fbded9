export const TEXT_EDIT_CONFIG = {
  selectionDirectionMode: 'with-none',
  selectionFillStyle: { color: 0x00c800, alpha: 0.2 },
  textCursorLineStyle: { width: 1, color: 0, native: true },
  textBoundsLineStyle: { width: 1, native: true, color: 0x008177, alpha: 0.9 },
  textBoundsBox: 'bbox',
  /** Milliseconds. */
  textCursorAnimationInterval: 500,
  recordInputDelay: 500,
  initialSelectionWhenCreate: 'all',
  initialSelectionWhenUpdate: 'end',
  aligmentWhenCreate: 'bbox-lt',
  textAreaRelativeParent: '.q-canvas-container',
  textAreaClassName: 'text-edit',
  textAreaStyle: {
    position: 'fixed',
    top: '0',
    left: '0',
    whiteSpace: 'nowrap',
    textAlign: 'center',
    resize: 'none',
    width: '0.1px',
    height: '0.1px',
    opacity: '0',
  },
  useTempLayer: false,
};

interface PointXY {
  x: number;
  y: number;
}
export type Quad = [topLeft: PointXY, topRight: PointXY, bottomRight: PointXY, bottomLeft: PointXY];

/** Flattens a box onto one of its sides, in place. */
export function collapseQuad(corners: Quad, side?: 'left' | 'right' | 'top' | 'bottom'): Quad {
  const [topLeft, topRight, bottomRight, bottomLeft] = corners;
  const put = (target: PointXY, { x, y }: PointXY) => Object.assign(target, { x, y });
  if (side === 'left') put(topRight, topLeft) && put(bottomRight, bottomLeft);
  else if (side === 'right') put(topLeft, topRight) && put(bottomLeft, bottomRight);
  else if (side === 'top') put(bottomLeft, topLeft) && put(bottomRight, topRight);
  else if (side === 'bottom') put(topLeft, bottomLeft) && put(topRight, bottomRight);
  return corners;
}
