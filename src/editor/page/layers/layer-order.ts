import type { LayerEntry } from '@/canvas/q-canvas/config-manager';
import type { LayerRow } from '@/project/layers';

/** The canvas's layers after one of them was dropped; nothing when the drop changes nothing. */
export function moveLayer(
  rows: readonly LayerRow[],
  dragged: string,
  /** How many layers lie above the place, the dragged one counted. */
  place: number,
): Record<string, LayerEntry> | undefined {
  const from = rows.findIndex(({ key }) => key === dragged);
  const to = place > from ? place - 1 : place;
  if (from < 0 || to === from) return undefined;
  const moved = rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]);
  return Object.fromEntries(
    moved
      .toReversed()
      .map(({ key, label, visible }, index): [string, LayerEntry] => [key, { name: label, order: index + 1, visible }]),
  );
}
