import type { SimulatedMachine } from '../../simulator/machine';
import type { Maker } from './maker';
import type { Random } from './random';

/** An outline each, so that whoever looks at a piece can count them. */
const LETTER = 'I';
export const TEXTS = ['name', 'firm'];
const ELEMENTS = ['card', ...TEXTS];

/** How many letters the texts of each row have, and how strongly each element burns. */
export interface Series {
  rows: number[][];
  powers: number[];
}

/** How many outlines the machine has burnt at each power. */
export function countOutlines({ head }: SimulatedMachine): Record<number, number> {
  const count: Record<number, number> = {};
  let end = [NaN, NaN, 0];
  for (const { fromX, fromY, x, y, power } of head.record.burns()) {
    if (power !== end[2] || Math.hypot(fromX - end[0], fromY - end[1]) > 0.01)
      count[power / 10] = (count[power / 10] ?? 0) + 1;
    end = [x, y, power];
  }
  return count;
}

/** One that no other element has. */
export const newPower = (random: Random, powers: readonly number[]) => {
  for (;;) {
    const power = 10 + random.below(80);
    if (!powers.includes(power)) return power;
  }
};

/** The design and its table on the first canvas; the second one has something else. */
export async function beginSeries(maker: Maker, random: Random): Promise<Series> {
  const rows = Array.from({ length: 2 + random.below(4) }, () => TEXTS.map(() => 1 + random.below(7)));
  const powers = ELEMENTS.reduce<number[]>(known => [...known, newPower(random, known)], []);
  await maker.project.evaluate(
    async (texts, letter, [card, ...ids]) => {
      const { fontManager, ext } = globalThis as any;
      const { canvas } = QCanvasManager;
      canvas.removeElements('all', true);
      const look = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
      const records = [
        { ...look, id: card, type: 'RECT', x: 50, y: 10, width: 90, height: 60 },
        ...ids.map((id, i) => ({
          ...look,
          id,
          type: 'TEXT',
          text: letter,
          x: 95,
          y: 20 + 25 * i,
          style: { fontSize: 30 },
        })),
      ];
      await fontManager.preloadFontAndGlyphsForObjs(records);
      canvas.importDisplayJSON(records as never);
      canvas.clearSelected();
      const { batchTemplateData: data } = ext.contexts.appContext.batchTemplateService;
      data.removeVars(ids);
      const attr = { fitType: 'autoWidth', align: 'center' };
      for (const id of ids) data.addVar({ id, type: 'TEXT', name: id, attr, sourceData: { text: letter } });
      const cell = (id: string, count: number) => ({
        id: crypto.randomUUID(),
        varID: id,
        name: id,
        type: 'TEXT',
        value: letter.repeat(count),
      });
      const row = (counts: number[], order: number) =>
        [crypto.randomUUID(), { order, data: counts.map((count, i) => cell(ids[i], count)) }] as const;
      data.recordTable(new Map(texts.map(row)));
      data.saveLastTableData();
    },
    rows,
    LETTER,
    ELEMENTS,
  );
  await setPowers(maker, powers);
  // The small window reads the table when its canvas comes.
  await goToCanvas(maker, 1);
  await goToCanvas(maker, 0);
  return { rows, powers };
}

/** As the panel does it. */
export const setPowers = (maker: Maker, powers: readonly number[]) =>
  maker.project.evaluate(
    (ids, values) => {
      const { dataSource } = ext;
      for (const [i, id] of ids.entries()) {
        const element = { id, type: i ? 'TEXT' : 'RECT', isFill: false, processingType: 'VECTOR_ENGRAVING' };
        const record =
          dataSource.getProcessingData()[id] ?? dataSource.setDefaultDisplayData(dataSource.canvasId, element);
        record.data.VECTOR_ENGRAVING.parameter.customize.power = values[i];
        dataSource.resetObjProcessingData(id, record);
      }
    },
    ELEMENTS,
    powers,
  );

export const goToCanvas = (maker: Maker, index: number) =>
  maker.project.evaluate(async wanted => {
    const { editor } = kvxStores;
    await editor.editorChangeCanvas(editor.canvasList.filter(({ hidden }) => !hidden)[wanted].id);
  }, index);
