import type { ElementHandle } from 'puppeteer-core';
import type { Maker } from './maker';

/** In the wizard of batch designs: what its table shows, and how files come into it. */

export const readTable = (maker: Maker): Promise<string[][]> =>
  maker.project.evaluate(() =>
    [...document.querySelectorAll('.batch-table__row:not(.is-head)')].map(row =>
      [...row.querySelectorAll('[role=gridcell]')].map(
        cell => (cell as HTMLElement).innerText.trim() || (cell.querySelector('img') ? 'picture' : ''),
      ),
    ),
  );

/** Dialogs and lists take a moment to fade. */
export const isFree = (element: ElementHandle): Promise<boolean> =>
  element.evaluate(one => {
    const { left, top, width, height } = one.getBoundingClientRect();
    return one.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });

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
