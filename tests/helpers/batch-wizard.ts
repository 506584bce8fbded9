/*
 * Drives the wizard for batches on behalf of tests: it draws a badge to start from, chooses shapes
 * as variables, brings in an archive and reads the resulting table. Shapes are referred to by
 * their ids, which the badge sets itself, so a test can name them without looking them up.
 */
import type { Maker } from './maker';

/** A badge with a name and a photo, given by its data address. */
export const drawBadge = (maker: Maker, photo: string): Promise<void> =>
  maker.project.evaluate(async base64 => {
    // The font manager is not among the globals declared for tests, hence the cast.
    const { QCanvasManager, fontManager } = globalThis as any;
    const { canvas } = QCanvasManager;
    const shared = { layerTag: '#00befe', layerColor: '#00befe', scale: { x: 1, y: 1 } };
    const records = [
      { ...shared, id: 'card', type: 'RECT', x: 10, y: 10, width: 90, height: 55 },
      { ...shared, id: 'photo', type: 'BITMAP', x: 15, y: 15, base64, originWidth: 30, originHeight: 40 },
      { ...shared, id: 'name', type: 'TEXT', text: 'Name', x: 55, y: 25, style: { fontSize: 24 } },
    ];
    // Fonts and glyphs are loaded before the import, so that the text has them when it is placed
    // on the canvas.
    await fontManager.preloadFontAndGlyphsForObjs(records);
    canvas.importDisplayJSON(records);
    canvas.clearSelected();
  }, photo);

/** What the wizard's table shows. */
export const readTable = (maker: Maker): Promise<string[][]> =>
  maker.project.evaluate(() =>
    [...document.querySelectorAll('.batch-table__row:not(.is-head)')].map(row =>
      [...row.querySelectorAll('[role=gridcell]')].map(
        cell => (cell as HTMLElement).innerText.trim() || (cell.querySelector('img') ? 'picture' : ''),
      ),
    ),
  );

/**
 * Removes the variables that are there and adds one for each id, in the given order. The button
 * works on the current selection, so the shapes are selected and added one at a time. With no ids,
 * it only clears the list.
 */
export async function addVariables(maker: Maker, ids: readonly string[]): Promise<void> {
  await maker.press('Delete all');
  for (const id of ids) {
    await maker.project.evaluate(element => {
      const { toolCanvas } = QCanvasManager;
      toolCanvas.selectSpecDisplays([element]);
    }, id);
    await maker.press('Add variable');
  }
}

/** An archive with a table and its files. */
export async function importArchive(maker: Maker, path: string): Promise<void> {
  await maker.press('Import');
  const chosen = maker.app.page.waitForFileChooser();
  await maker.press('From compressed file');
  await (await chosen).accept([path]);
}
