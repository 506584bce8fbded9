import { TRANSFORMER_LINE_COLOR } from '@/protocol/canvas-defaults';
import type { ShapeAttributes } from '../transformer/handle-table';
import { Button } from './button';

const ROUND = { shape: 'ellipse', stroke: TRANSFORMER_LINE_COLOR, strokeWidth: 1, fill: 0xffffff } as const;

/** The handle that turns the selection. Each frame needs one of its own. */
export function createRotatorHandle(): { rotator: ShapeAttributes } {
  const component = new Button({
    ...ROUND,
    icon: 'images/transformer-rotate.svg',
    iconSize: 12,
    x: -8.5,
    y: -3,
    padding: 2,
    radius: 0,
    strokeAlpha: 1,
    strokeActiveAlpha: 0,
  });
  component.cursor = 'cursor-rotate-up';
  return { rotator: { component, cursor: 'cursor-rotate-up' } };
}

/** The handle that bends a text. */
export function createTextCurveHandle(): { textCurve: ShapeAttributes } {
  const icon = { icon: 'images/text-curve.svg', iconSize: 14, x: -7, y: -7, padding: 1 };
  return { textCurve: { component: new Button({ ...ROUND, ...icon }) } };
}
