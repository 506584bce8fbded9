import { DEFAULT_COLOR_NAME, DEFAULT_LAYER_NAME } from '@/protocol/canvas-defaults';
import { t, translate } from '@/texts';

/** A layer's name as people read it. A stored one may hold placeholders for "layer" and for its colour. */
export function layerName(color: string, stored?: string): string {
  const colour = translate(DEFAULT_LAYER_NAME[color] ?? '');
  if (!stored) return colour;
  return stored.replace('{layer}', t('editor.layer.layer')).replace(DEFAULT_COLOR_NAME[color] ?? '{}', colour);
}
