/*
 * Turns a query into element ids and has the canvas take one shot of them. Defaults come first,
 * the caller's options are laid over them, and stored options over both.
 */
import { mergeDeep } from '../../model/deep-copy';
import { readStoredJSON } from '../../model/stored-json';
import type { QCanvas } from '../../q-canvas/q-canvas';
import type { Shot, ShotOptions } from '../canvas-shots';

/** A picture of the elements that a query selects, their strokes included. */
export async function qCanvasShotObject(
  canvas: QCanvas,
  query: string | string[] = 'all',
  options: ShotOptions & { noDebugOpts?: boolean } = {},
): Promise<Shot | null> {
  const displayIds = canvas.getViewportDisplayObjects(query).map(({ id }) => id);
  const used = mergeDeep({ displayIds, padding: 0, withStroke: true }, options);
  // The result is not assigned, so this relies on `mergeDeep` writing into `used`. The scan for
  // rows sets `noDebugOpts`, which keeps stored options from changing its resolution.
  if (!options.noDebugOpts) mergeDeep(used, readStoredJSON<object>('EXPORT_PRINT_IMG_SHOT_OPTS') ?? {});
  console.log('[ ExportPrintImg ] usedShotOpts:', used);
  return canvas.getSpecifiedDisplaysShotById(used);
}
