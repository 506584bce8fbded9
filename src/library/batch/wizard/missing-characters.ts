import { shallowRef } from 'vue';
import { getTextFontAttrs } from '@/fonts';
import { fontManager } from '@/project/fonts';
import type { BatchTemplateData } from '../data/batch-template-data';
import { writeRowNumbers, type BatchCell } from '../data/table';
import { LastWish } from '../last-wish';
import { varSourceType } from '../names';

/** Finds what no font has, and in which rows: boxes would be burnt there. */
export function createCharacterCheck(data: BatchTemplateData) {
  const missing = shallowRef<{ characters: string; rows: string }>();
  const wishes = new LastWish();

  async function look(rows: readonly { cells: readonly BatchCell[] }[]): Promise<void> {
    const characters = new Set<string>();
    const orders = new Set<number>();
    for (const { id, type } of data.varList) {
      if (type !== varSourceType.TEXT) continue;
      const font = getTextFontAttrs({ style: data.canvasData?.displays.find(element => element.id === id)?.style });
      for (const [order, { cells }] of rows.entries()) {
        const text = cells.find(({ varID }) => varID === id)?.value ?? '';
        for (const character of await fontManager().findMissing({ ...font, text })) {
          characters.add(character);
          orders.add(order);
        }
      }
    }
    const numbers = writeRowNumbers([...orders].sort((one, other) => one - other));
    missing.value = numbers ? { characters: [...characters].join(' '), rows: numbers } : undefined;
  }
  return { missing, look: (rows: Parameters<typeof look>[0]) => wishes.push(() => look(rows)) };
}
