/*
 * Brings pictures, drawings and templates into a project by dropping, pasting and downloading, and
 * checks their type, true size, selection and undo steps, or the message shown when something is
 * left out. The files are made in a temporary folder, and hand passes them to the page. All the
 * tests share one project, and the lists of types count what earlier tests have left there, so
 * their order matters up to the tests that call clear. Sizes are in millimetres, worked out from
 * the density or unit in the source.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { App, waitFor } from './app';
import { Maker } from './helpers/maker';
import { handFiles } from './helpers/hand-files';

let app: App;
let maker: Maker;
const folder = mkdtempSync(join(tmpdir(), 'loomwork-import-'));

beforeAll(async () => {
  app = await App.start();
  maker = await Maker.begin(app);
});
afterAll(async () => {
  await app?.close();
  rmSync(folder, { recursive: true });
});

/**
 * The files must already be in the folder. Several names go in together, as one drop or paste.
 */
const hand = (way: 'paste' | 'drop', ...names: string[]) =>
  handFiles(maker.project, way, ...names.map(name => join(folder, name)));

/** Type and size in millimetres of what is selected. */
const selected = () =>
  maker.project.evaluate(() => {
    // In the order of the selection. Two decimals are enough to tell a wrong density from
    // rounding.
    const { canvas } = QCanvasManager;
    return canvas.selected.map((element: any) => {
      const { type, width, height, x, y } = element.toJSON(canvas.viewport);
      return { type, width: Number(width.toFixed(2)), height: Number(height.toFixed(2)), x, y };
    });
  });

const untilRead = () => {
  // The notice stands in the page as long as something is being read. If none is there, the wait
  // ends at once.
  const isLoading = () => document.body.innerText.includes('Design elements loading');
  return waitFor(async () => !(await maker.project.evaluate(isLoading)), 'the end of reading');
};

/** What an earlier test has left may still be on its way. */
const clear = async () => {
  // An import that finished after the removal would put its elements into the emptied project.
  await untilRead();
  await maker.project.evaluate(() => QCanvasManager.canvas.removeElements('all', false));
  await maker.shows({ types: '' });
};

/**
 * Returns an unfinished picture, so that the caller can still choose density, orientation and
 * format.
 */
const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#d02090' } });

it('places a pasted and a dropped picture in their true size, selected, each as one step', async () => {
  // No density is given, so 72 pixels count as an inch: 144 × 72 make 2 × 1 inches, or 50.8 × 25.4
  // mm.
  await picture(144, 72).png().toFile(join(folder, 'screen.png'));
  // At 300 dots per inch this is 3 × 1 inches, 76.2 × 25.4 mm. Orientation 6 stands for a quarter
  // turn, which swaps the two.
  await picture(900, 300).withMetadata({ density: 300, orientation: 6 }).jpeg().toFile(join(folder, 'photo.jpg'));
  await hand('paste', 'screen.png');
  await maker.shows({ types: 'BITMAP', selected: 1 });
  expect(await selected()).toMatchObject([{ width: 50.8, height: 25.4 }]);
  await hand('drop', 'photo.jpg');
  await maker.shows({ types: 'BITMAP BITMAP', selected: 1 });
  // Turned as the camera was held.
  expect(await selected()).toMatchObject([{ width: 25.4, height: 76.2 }]);
  await maker.keys('Control+z');
  await maker.shows({ types: 'BITMAP' });
  await hand('drop', 'photo.jpg', 'screen.png');
  await maker.shows({ types: 'BITMAP BITMAP BITMAP', selected: 2 });
  // Two files in one drop make one step, so a single press removes both and leaves the first
  // picture.
  await maker.keys('Control+z');
  await maker.shows({ types: 'BITMAP' });
});

it('pastes as a drawing what another program has copied as one, with its picture', async () => {
  await maker.project.evaluate(async () => {
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="72" height="36"><rect width="72" height="36"/></svg>';
    const pixels = new OffscreenCanvas(72, 36);
    // Chromium makes a blob of an OffscreenCanvas only once it has a context, even if nothing is
    // drawn.
    pixels.getContext('2d');
    const forms = {
      'image/svg+xml': new Blob([svg], { type: 'image/svg+xml' }),
      'image/png': await pixels.convertToBlob(),
    };
    // One item offers both forms of the same thing. A second BITMAP below would mean that the
    // pixels were taken instead of the drawing.
    await navigator.clipboard.write([new ClipboardItem(forms)]);
  });
  await maker.keys('Control+v');
  await maker.shows({ types: 'BITMAP RECT', selected: 1 });
  // 72 units count as an inch here as well, so 72 × 36 give 25.4 × 12.7 mm.
  expect(await selected()).toMatchObject([{ type: 'RECT', width: 25.4, height: 12.7 }]);
  await maker.keys('Control+z');
  await maker.shows({ types: 'BITMAP' });
});

it('places drawings in their true size, and names what could not be shown and what could not be read', async () => {
  // 200 units over 10 cm make half a millimetre each: the rectangle of 80 × 40 becomes 40 × 20 mm,
  // and the circle of radius 20 becomes 20 mm wide.
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="10cm" height="5cm" viewBox="0 0 200 100">';
  writeFileSync(
    join(folder, 'logo.svg'),
    `${svg}<rect width="80" height="40"/><circle cx="120" cy="50" r="20"/></svg>`,
  );
  await hand('drop', 'logo.svg');
  await maker.shows({ types: 'BITMAP RECT CIRCLE', selected: 2 });
  expect(await selected()).toMatchObject([
    { width: 40, height: 20 },
    { width: 20, height: 20 },
  ]);

  // DXF alternates group codes and values, one to a line. Codes 10 and 20 hold the start, 11 and
  // 21 the end; each argument brings its x, the code of the y, and the y.
  const line = (from: string, to: string) => `0\nLINE\n8\n0\n10\n${from}\n11\n${to}\n`;
  // Three sides of a triangle from 0, 0 over 2, 0 to 2, 1 and back. As their ends meet, they must
  // arrive as one PATH and not as three.
  const lines = [line('0\n20\n0', '2\n21\n0'), line('2\n20\n0', '2\n21\n1'), line('2\n20\n1', '0\n21\n0')].join('');
  // Value 1 of $INSUNITS means inches, so the triangle of 2 × 1 becomes 50.8 × 25.4 mm.
  const inches = '0\nSECTION\n2\nHEADER\n9\n$INSUNITS\n70\n1\n0\nENDSEC\n';
  // Two texts and one dimension, which the message has to count while the lines still come in.
  const texts = '0\nTEXT\n1\nA\n0\nTEXT\n1\nB\n0\nDIMENSION\n';
  writeFileSync(join(folder, 'plan.dxf'), `${inches}0\nSECTION\n2\nENTITIES\n${lines}${texts}0\nENDSEC\n0\nEOF\n`);
  await hand('drop', 'plan.dxf');
  await maker.shows({ types: 'BITMAP RECT CIRCLE PATH', selected: 1 });
  expect(await selected()).toMatchObject([{ width: 50.8, height: 25.4 }]);
  const says = (text: string) =>
    waitFor(() => maker.project.evaluate(wanted => document.body.innerText.includes(wanted), text), text);
  await says('“plan.dxf” came without texts (2), dimensions (1).');

  // The name promises a picture, the content is plain text.
  writeFileSync(join(folder, 'phone.heic'), 'not a picture');
  await hand('drop', 'phone.heic');
  await says('“phone.heic” could not be opened. Files of this format cannot be imported.');

  // Valid, but with nothing in it to place, which counts as a failure too.
  writeFileSync(join(folder, 'empty.svg'), `${svg}</svg>`);
  await hand('drop', 'empty.svg');
  await says('“empty.svg” could not be opened.');
});

it('reads a large drawing until the user cancels it, and leaves nothing of it', async () => {
  const { types } = await maker.drawn();
  // Enough paths to keep the reading going until Cancel is pressed. They lie 200 to a row: number
  // 401 starts at 1, 2.005.
  const paths = Array.from({ length: 60_000 }, (_, i) => `<path d="M${i % 200} ${i / 200}h.5v.5z"/>`);
  writeFileSync(
    join(folder, 'map.svg'),
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 150">${paths.join('')}</svg>`,
  );
  await hand('drop', 'map.svg');
  // The notice has to be seen first, as untilRead would otherwise take a reading that hasn't begun
  // for one that has ended.
  await maker.sees('Design elements loading');
  await maker.press('Cancel');
  await untilRead();
  await maker.shows({ types });
  // Cancelling isn't a failure, so no message may name the file.
  expect(await maker.project.evaluate(() => document.body.innerText)).not.toContain('map.svg');
});

it('brings pictures and templates from addresses, and says what could not be downloaded', async () => {
  const { project } = maker;
  // Runs inside the page, where pinia is a global, so the addresses have to come in as arguments.
  const importImages = async (...addresses: string[]) => {
    await pinia._s.get('importStore').importImages(addresses.map(url => ({ url })));
  };
  // A data address carries the picture itself, so nothing has to be served.
  const address = `data:image/png;base64,${(await picture(72, 72).png().toBuffer()).toString('base64')}`;
  await clear();
  // One bad address doesn't hold up the good one. Only when nothing at all comes through does the
  // call reject, as the next check shows.
  await project.evaluate(importImages, address, 'blob:nothing');
  await maker.shows({ types: 'BITMAP', selected: 1 });
  await expect(project.evaluate(importImages, 'blob:nothing')).rejects.toThrow('no files downloaded');

  const [width, height] = [10, 20];
  const displays = [0, 15].map(x => ({ id: `r${x}`, type: 'RECT', x, y: 0, width, height, scale: { x: 1, y: 1 } }));
  const template = JSON.stringify({ canvasId: 'c', canvas: [{ id: 'c', title: 'One', displays }], version: '2.0.0' });
  await project.evaluate(async text => {
    // A blob address belongs to the page that made it, so the template travels as text and gets
    // its address there.
    await pinia._s.get('importStore').importTemplateByUrl({ url: URL.createObjectURL(new Blob([text])) });
  }, template);
  await maker.shows({ types: 'BITMAP RECT RECT', selected: 2 });
  expect((await selected()).map(({ width, height }: any) => [width, height])).toEqual([
    [10, 20],
    [10, 20],
  ]);
});

it('shows and draws every pixel of a large picture to who looks closely', async () => {
  const [width, height] = [4000, 3000];
  // The 16 bytes repeat over the whole buffer, and 4000 is a multiple of 16, so the black dots
  // line up as upright lines at columns 0, 16, 32 and so on.
  const lines = Buffer.alloc(width * height, Buffer.from([0, ...Array<number>(15).fill(255)]));
  await sharp(lines, { raw: { width, height, channels: 1 } })
    .withMetadata({ density: 300 })
    .png()
    .toFile(join(folder, 'lines.png'));
  await clear();
  await hand('drop', 'lines.png');
  await maker.shows({ types: 'BITMAP', selected: 1 });

  const { page } = maker.app;
  await page.mouse.move(600, 475);
  await page.keyboard.down('Control');
  // Turning the wheel with Control held zooms in around the mouse.
  for (let step = 0; step < 12; step++) await page.mouse.wheel({ deltaY: -200 });
  await page.keyboard.up('Control');
  // A scaled-down copy would blend a line with its 15 white neighbours into a light grey of about
  // 239. Below 40 the picture's real pixels must be on the screen.
  const darkest = async () => {
    const shot = await page.screenshot({ clip: { x: 650, y: 500, width: 100, height: 10 } });
    return (await sharp(shot).greyscale().stats()).channels[0].min;
  };
  await waitFor(async () => (await darkest()) < 40, 'lines of one pixel');

  const drawn = await maker.project.evaluate(() => {
    const { canvas } = QCanvasManager;
    // Column 2000 is 125 × 16 and therefore black; its neighbours on both sides are white.
    const region = { x: 1999, y: 1500, width: 3, height: 1 };
    const picture = canvas.app.extract(canvas.selected[0], { region, resolution: 1 }) as HTMLCanvasElement;
    return [...picture.getContext('2d')!.getImageData(0, 0, 3, 1).data];
  });
  // Four bytes a pixel: red, green, blue and alpha.
  const [white, black] = [Array(4).fill(255), [0, 0, 0, 255]];
  expect(drawn).toEqual([white, black, white].flat());
}, 60_000);
