/*
 * Prints coloured boxes in a browser page and checks the picture by sampling it once a millimetre.
 * Each test sends shapes and options through print, which returns the placement and three sampled
 * columns of each picture, and runs shortens a column to text that can be compared. Positions and
 * lengths are millimetres, so the expected numbers follow directly from the boxes. One opened page
 * serves all tests.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { PrintImageOptions } from '@/canvas/formats/print-image';
import { type ModulePage, openModulePage } from './helpers/module-page';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/print-image-in-page.ts');
});
afterAll(() => opened?.close());

interface Printed {
  /** Pixels a millimetre. */
  scale: number;
  rect: number[];
  inner: number[];
  /** Colours down the middle of each millimetre, at the left edge, in the middle and at the right edge. */
  columns: string[][];
  binary: string[][];
  /** The drawing as it is. */
  shown: string[][];
}

/**
 * The call travels as source text, so shapes and options must survive JSON. An omitted y becomes
 * the word undefined, which is a valid argument.
 */
const print = (shapes: object[], options: PrintImageOptions = {}, y?: number) =>
  opened.page.evaluate(`printImage(${JSON.stringify(shapes)}, ${JSON.stringify(options)}, ${y})`) as Promise<Printed>;

/** "red 10, - 40" for ten red millimetres above forty empty ones. */
const runs = (column: string[]) => {
  // Extends the last run while the colour repeats and starts a new one otherwise: red, red, -
  // gives "red 2, - 1". An empty column gives an empty text.
  const found: [string, number][] = [];
  for (const colour of column)
    if (found.at(-1)?.[0] === colour) found.at(-1)![1]++;
    else found.push([colour, 1]);
  return found.map(([colour, length]) => `${colour} ${length}`).join(', ');
};

const box = (colour: string, y: number, height = 10, more = {}) => ({ colour, x: 30, y, width: 20, height, ...more });
/**
 * Red covers 20 to 30 and blue 80 to 90, so the print is 70 high with 50 blank; shortened to 10,
 * it is 30 high.
 */
const TWO = [box('red', 20), box('blue', 80)];
const trimSpace = { enabled: true, maxSpace: 10 };
const world = { worldSize: { width: 100, height: 200 }, worldPadding: { left: 0, right: 0, top: 0, bottom: 0 } };

it('shortens blank stretches, also of a mirrored print', async () => {
  const { rect, inner, columns } = await print(TWO, { trimSpace });
  expect(runs(columns[1])).toBe('red 10, - 10, blue 10');
  expect(rect).toEqual([30, 20, 20, 30]);
  expect(inner).toEqual(rect);
  // A limit of 0 leaves the gap at its full 50 rather than removing it.
  expect(runs((await print(TWO, { trimSpace: { enabled: true, maxSpace: 0 } })).columns[1])).toBe(
    'red 10, - 50, blue 10',
  );
  // The gaps are 4 and 40: the first is below the limit and stays, the second shrinks to 10.
  // Mirroring then reverses the order.
  const three = [box('red', 20), box('blue', 34), box('lime', 84, 20)];
  expect(runs((await print(three, { trimSpace, mirrorFlip: 'y' })).columns[1])).toBe(
    'lime 20, - 10, blue 10, - 4, red 10',
  );
});

it('mirrors film and white ink, and shows the drawing as it will be seen', async () => {
  const shapes = [
    { ...box('red', 20), ink: [0] },
    { ...box('blue', 20), x: 60, ink: [255] },
  ];
  const binaryImg = { enabled: true, bitmapAreaType: 'spot-W1' } as const;
  const { columns, binary, shown } = await print(shapes, { mirrorFlip: 'x', binaryImg });
  // Red spans 30 to 50 and blue 60 to 80, so the middle column falls into the gap. Ink 0 comes out
  // black and 255 white, on the same side as its own picture.
  expect(columns.map(runs)).toEqual(['blue 10', '- 10', 'red 10']);
  expect(binary.map(runs)).toEqual(['white 10', 'white 10', 'black 10']);
  expect(shown.map(runs)).toEqual(['red 10', '- 10', 'blue 10']);
});

it('keeps what is empty within an element, unless asked not to', async () => {
  const hollow = [{ ...TWO[0], isGroup: true }, TWO[1]];
  // As a group, the boxes keep the gap: 10 + 50 + 10. Without keepBitmapBlank it is shortened like
  // any other, to 10 + 10 + 10.
  expect((await print(hollow, { trimSpace })).rect[3]).toBe(70);
  expect((await print(hollow, { trimSpace, keepBitmapBlank: false })).rect[3]).toBe(30);
});

it('widens the picture to the edges and draws bars beside what is printed', async () => {
  const colorBar = { enabled: true, position: 'left-right', barWidth: 3, maxExtension: 20 } as const;
  const { rect, inner, columns } = await print(TWO, { ...world, trimSpace, colorBar });
  // The sheet has 30 free on the left and 50 on the right, but maxExtension allows 20 each: 30 -
  // 20 = 10, and 20 + 20 + 20 = 60 wide. The inner rectangle stays where the drawing is.
  expect(rect).toEqual([10, 20, 60, 30]);
  expect(inner).toEqual([30, 20, 20, 30]);
  expect(columns.map(runs)).toEqual(['red 10, - 10, red 10', 'red 10, - 10, blue 10', 'blue 10, - 10, blue 10']);
  const binaryImg = { enabled: true, bitmapAreaType: 'bounds', excludeColorBar: true } as const;
  const { binary } = await print(TWO, { ...world, trimSpace, colorBar, binaryImg });
  expect(binary.map(runs)).toEqual(['white 30', 'black 10, white 10, black 10', 'white 30']);
});

it('tells where the print comes to lie', async () => {
  const targetRect = { x: 0, y: 0, width: 100, height: 100 };
  const alignTo = { targetRect, anchor: 'center-top' };
  // Centring 20 in 100 gives x = 40. The alignment wins over the position that is passed along
  // with it.
  expect((await print(TWO, { alignTo, moveWholePositionTo: { x: 1, y: 1 } })).rect).toEqual([40, 0, 20, 70]);
  expect((await print(TWO, { moveWholePositionTo: { x: 1, y: 2 } })).rect).toEqual([1, 2, 20, 70]);
});

it('lays a picture’s own ink exactly under it, and everything else as a whole', async () => {
  const shapes = [{ ...box('red', 20, 20), ink: [0, 255] }, box('blue', 80)];
  const binaryImg = { enabled: true, bitmapAreaType: 'spot-W1' } as const;
  const { binary } = await print(shapes, { binaryImg });
  // The picture's lower half is white for 10 and the gap adds 40, hence 50. The blue box has no
  // ink of its own and is black throughout.
  expect(runs(binary[1])).toBe('black 10, white 50, black 10');
  await expect(print([{ ...box('red', 20), inkAddress: 'https://example.com/ink' }], { binaryImg })).rejects.toThrow(
    'can’t be loaded from elsewhere',
  );
});

it('keeps the ink under its picture, though somebody moves that at this moment', async () => {
  const binaryImg = { enabled: true, bitmapAreaType: 'spot-W1' } as const;
  // The last argument moves the picture to y = 60 during the print; picture and ink must both end
  // up there.
  const { rect, binary } = await print([{ ...box('red', 20, 20), ink: [0, 255] }], { binaryImg }, 60);
  expect(rect).toEqual([30, 60, 20, 20]);
  expect(runs(binary[1])).toBe('black 10, white 10');
});

it('prints a whole film as finely as a small picture', async () => {
  const shapes = [box('red', 0), box('blue', 390)];
  // From 0 to 400 at 12 pixels a millimetre makes 4800 pixels in height, and the scale must not
  // drop for it.
  const { scale, columns } = await print(shapes, { objShot: { scaleNum: 12, isLarge: true } });
  expect([scale, runs(columns[1])]).toEqual([12, 'red 10, - 380, blue 10']);
});

it('lays white under the line around a picture with its own ink, and no more than once under anything else', async () => {
  const shapes = [{ ...box('red', 20, 20), ink: [255], line: 4 }, box('rgba(0, 0, 255, 0.5)', 30, 30)];
  const { binary } = await print(shapes, { binaryImg: { enabled: true, bitmapAreaType: 'spot-W1' } });
  // Only the half transparent box reaches the last millimetre, so its grey is read there; 127.5
  // may round either way.
  const half = binary[1].at(-1)!;
  expect(half).toMatch(/^12[78],/);
  // The line straddles the picture's edge, so the print starts at 18: line to 22, white ink to 30,
  // blue over it to 38, line to 42, blue alone to 60. Where blue crosses the line, black stays
  // black.
  expect(runs(binary[1])).toBe(`black 4, white 8, ${half} 8, black 4, ${half} 18`);
});
