import type { GraphicsNode } from '../../../scene';
import type { TextEditMetrics } from './text-edit-metrics';

declare global {
  /** For developers, who set it in the console: which boxes are drawn over a text that is edited. */
  var TEXT_EDIT_DRAW_TEXT_METRICS_OPTIONS: { drawLine?: boolean; drawChar?: boolean } | undefined;
}

const STYLE = { width: 1, native: true, alpha: 0.8 };
const LINE = { ...STYLE, color: 0x800000 };
/** Where the line would lie if the text weren't bent. */
const STRAIGHT_LINE = { ...STYLE, color: 0x808000 };
const CHARACTER = { ...STYLE, color: 0x008880 };
const INK = { ...CHARACTER, alpha: 0.4 };

/** Draws the measures that a text edit goes by, if a developer wants to see them. */
export function drawMetrics(target: GraphicsNode, metrics: TextEditMetrics): void {
  const { drawLine, drawChar } = globalThis.TEXT_EDIT_DRAW_TEXT_METRICS_OPTIONS ?? {};
  if (drawLine)
    for (const { line } of metrics.lines())
      for (const [{ minX, minY, maxX, maxY }, style] of [
        [line.emBox, LINE],
        [line.straightEmBox, STRAIGHT_LINE],
      ] as const)
        target.lineStyle(style).drawRect(minX, minY, maxX - minX, maxY - minY);
  if (drawChar)
    for (const { char } of metrics.characters()) {
      target.lineStyle(INK).drawPolygon(char.bbox.toPoints());
      target.lineStyle(CHARACTER).drawPolygon(char.emBox.toPoints());
    }
}
