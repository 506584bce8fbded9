import { afterAll, beforeAll, expect, it } from 'vitest';
import type { DrawingTools } from './helpers/drawing-in-page';
import { type ModulePage, openModulePage } from './helpers/module-page';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/drawing-in-page.ts');
});
afterAll(() => opened?.close());

/** What runs in the page finds the tools among its globals. */
const inPage = <T>(run: (tools: DrawingTools) => T | Promise<T>) =>
  opened.page.evaluate(`(${run.toString()})(window)`) as Promise<T>;

it('shows the same picture after the graphics context was lost', async () => {
  const seen = await inPage(async ({ open, loseContext, countDifferences }) => {
    const { renderer, takePicture } = await open();
    const colourAt = (x: number, y: number) => [...takePicture().getImageData(x, y, 1, 1).data].slice(0, 3);
    const colours = [
      colourAt(50, 50),
      colourAt(120, 20),
      colourAt(160, 60),
      colourAt(220, 20),
      colourAt(140, 190),
      colourAt(10, 152),
    ];
    const before = takePicture();
    await loseContext(renderer);
    const after = takePicture();
    return { colours, different: countDifferences(before, after) };
  });
  expect(seen.colours).toEqual([
    [255, 136, 0],
    [208, 32, 144],
    [32, 144, 208],
    [136, 68, 34],
    [208, 32, 144],
    [119, 0, 170],
  ]);
  expect(seen.different).toBe(0);
});

it('follows a stage while another one is shown', async () => {
  const ground = '239,239,239';
  expect(await inPage(({ changeHidden }) => changeHidden())).toEqual({
    before: ['255,0,0', '0,255,0', ground],
    hidden: [ground, ground, ground],
    after: ['128,0,0', ground, '0,0,255'],
  });
});

it('takes pictures of fractions of a unit, and without the place of what they show', async () => {
  expect(await inPage(({ extractSquare }) => extractSquare())).toEqual([
    [26, 26, true, true, true],
    [36, 9, false, true, false],
  ]);
});

it('keeps the colour of what is half transparent', async () => {
  expect(await inPage(({ extractHalfTransparent }) => extractHalfTransparent())).toEqual([32, 17, 0, 16]);
});

it('shows a half-transparent line in one tone, also where it crosses itself', async () => {
  const tones = await inPage(({ toneOfCrossing }) => toneOfCrossing());
  expect(new Set(tones)).toEqual(new Set(['247,120,120']));
});

it('draws the letters of a large text round', async () => {
  expect(await inPage(({ roughnessOfLetter }) => roughnessOfLetter())).toBeLessThan(0.3);
});

it('goes on drawing when one node fails', async () => {
  expect(await inPage(({ drawBesideFailing }) => drawBesideFailing())).toEqual(['0,0,255', '0,0,255']);
});
