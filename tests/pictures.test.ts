/*
 * Checks in a real page how pictures are loaded, adjusted, masked, exported, traced and undone,
 * down to single pixels. One page serves all tests, so whatever a test replaces among the globals
 * has to be put back. inPage() sends a callback as source text and passes the page's globals as
 * tools: a callback can't use variables or imports of this file, and its result must survive the
 * way back as plain data. That is why most tests collect values in the page and compare them
 * outside.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type ModulePage, openModulePage } from './helpers/module-page';
import type { PictureTools } from './helpers/pictures-in-page';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/pictures-in-page.ts');
});
afterAll(() => opened?.close());

/** What runs in the page finds the tools among its globals. */
const inPage = <T>(run: (tools: PictureTools) => T | Promise<T>) =>
  opened.page.evaluate(`(${run.toString()})(window)`) as Promise<T>;

// The picture is painted in its left half only, so 5, 5 hits the colour. Brightness 10 adds 40 to
// each channel, 10 becoming 50; inverting gives 255 - 10 = 245. The last step must show the loaded
// pixels, not the result of inverting twice.
it('shows adjustments, and the loaded pixels again without them', async () => {
  const seen = await inPage(async ({ BitmapElement, halfPicture, shownAt }) => {
    const bitmap = new BitmapElement(halfPicture('rgb(10, 20, 30)'), { brightness: 10 });
    await bitmap.ready;
    const bright = shownAt(bitmap, 5, 5);
    bitmap.parseJSON({ colorInverted: true, brightness: 0 });
    const inverted = shownAt(bitmap, 5, 5);
    bitmap.parseJSON({ colorInverted: false });
    return [bright, inverted, shownAt(bitmap, 5, 5)];
  });
  expect(seen).toEqual([
    [50, 60, 70, 255],
    [245, 235, 225, 255],
    [10, 20, 30, 255],
  ]);
});

// Three values are set without a pause. Right afterwards the picture still shows its loaded
// pixels, as the work is done elsewhere; after the wait it shows brightness 30, which adds 120: 10
// becomes 130. Had an earlier value won, red would be 50 or 90.
it('adjusts large pictures beside the page, and only for the last value', async () => {
  const seen = await inPage(async ({ BitmapElement, halfPicture, shownAt }) => {
    const bitmap = new BitmapElement(halfPicture('rgb(10, 20, 30)', 1000, 800));
    await bitmap.ready;
    for (const brightness of [10, 20, 30]) bitmap.parseJSON({ brightness });
    const before = shownAt(bitmap, 5, 5);
    await bitmap.asyncRenderComputeTask();
    return [before, shownAt(bitmap, 5, 5)];
  });
  expect(seen).toEqual([
    [10, 20, 30, 255],
    [130, 140, 150, 255],
  ]);
});

it('shows changes of a large picture in a smaller copy first, and takes them back at once', async () => {
  const seen = await inPage(async ({ BitmapElement, halfPicture, shownAt }) => {
    const bitmap = new BitmapElement(halfPicture('rgb(10, 20, 30)', 1000, 800));
    await bitmap.ready;
    // The width tells the copy from the full picture, the red channel which brightness is shown.
    const state = () => [bitmap.getTextureImageSource()!.width, shownAt(bitmap, 5, 5)[0]];
    // What the pointer hits is found out in the copy.
    while (bitmap.hitTest({ x: 900, y: 5 })) await new Promise(done => setTimeout(done, 10));
    bitmap.parseJSON({ brightness: 10 });
    while (bitmap.getTextureImageSource()!.width === 1000) await new Promise(done => setTimeout(done));
    const copy = state();
    // Going back to 0 must work without waiting: the very next line already expects the full width
    // and the loaded red of 10. Brightness 20 then adds 80, and the finished result is 1000 wide
    // again with a red of 90.
    bitmap.parseJSON({ brightness: 0 });
    const before = state();
    bitmap.parseJSON({ brightness: 20 });
    await bitmap.asyncRenderComputeTask();
    return [copy[0] < 1000, copy[1], before, state()];
  });
  expect(seen).toEqual([true, 50, [1000, 10], [1000, 90]]);
});

// Nothing waits between import and export, so the export itself has to wait for loading and
// inverting. The first pixel, 10, 20, 30, must come out as 245, 235, 225.
it('exports a picture as it will be seen, though it is still on its way', async () => {
  const seen = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView();
    const base64 = halfPicture('rgb(10, 20, 30)', 1000, 800);
    canvas.importDisplayJSON([{ type: 'BITMAP', base64, originWidth: 1000, originHeight: 800, colorInverted: true }]);
    const [{ imgData }] = await canvas.getCanvasData({ excludeOutSide: false });
    return [...imgData!.slice(0, 4)];
  });
  expect(seen).toEqual([245, 235, 225, 255]);
});

it('gives no job a large picture that couldn’t be adjusted, and tries again for the next one', async () => {
  const seen = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView();
    const base64 = halfPicture('rgb(10, 20, 31)', 1000, 800);
    // The real constructor is kept because the page goes on to serve the later tests.
    const { Worker: Works } = window;
    let failures = 0;
    window.Worker = function Fails() {
      failures++;
      throw new Error('There is no memory.');
    } as never;
    canvas.importDisplayJSON([{ type: 'BITMAP', base64, originWidth: 1000, originHeight: 800, colorInverted: true }]);
    // Either the first red value or the error as text, so that both outcomes can be returned from
    // the page.
    const take = () =>
      canvas.getCanvasData({ excludeOutSide: false }).then(
        ([{ imgData }]) => imgData![0],
        error => String(error),
      );
    const first = await take();
    window.Worker = Works;
    // More than one attempt must have been made by then, so one failure isn't taken as final. With
    // the real worker back, the same canvas gives 255 - 10 = 245 without a new import.
    return [first, failures > 1, await take()];
  });
  expect(seen).toEqual([expect.stringContaining('adjusted'), true, 245]);
});

it('prints no picture without the line around it that couldn’t be traced', async () => {
  const seen = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView('print');
    const { postMessage } = Worker.prototype;
    // Here the worker can be made but not be given work. The change is on the prototype, so it
    // also reaches workers that exist already.
    Worker.prototype.postMessage = () => {
      throw new Error('There is no memory.');
    };
    const stroke = { visible: true, color: 0x00ff00, width: 10, alignment: 1 };
    const size = { originWidth: 100, originHeight: 60 };
    canvas.importDisplayJSON([{ type: 'BITMAP', base64: halfPicture('red', 100, 60), ...size, stroke }]);
    // A missing outline must reject the export. String as the second handler turns the error into
    // text, while a success gives whether the image is wide enough.
    const print = () => canvas.exportPrintImg().then(image => image!.width > 50, String);
    const first = await print();
    Worker.prototype.postMessage = postMessage;
    return [first, await print()];
  });
  expect(seen).toEqual([expect.stringContaining('adjusted'), true]);
});

// The callback runs once per picture while the job is being written. During the first call it
// deletes the second picture and moves the rectangle to x 200. The job must not notice: the second
// picture still comes with its own red of 10, and the rectangle stays at x 20, in its path as
// well.
it('takes all of a job at one moment, whatever is moved or deleted while its pictures are written', async () => {
  const seen = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView();
    const photo = { type: 'BITMAP', y: 20, originWidth: 40, originHeight: 20, scale: { x: 1, y: 1 } };
    canvas.importDisplayJSON([
      { ...photo, id: 'first', x: 20, base64: halfPicture('red') },
      { ...photo, id: 'second', x: 100, base64: halfPicture('rgb(10, 20, 30)') },
      { id: 'cut', type: 'RECT', x: 20, y: 20, width: 40, height: 20, scale: { x: 1, y: 1 } },
    ]);
    const colours: number[] = [];
    const data = await canvas.getCanvasData({
      vectorAsNoFill: true,
      dataImageExport: async ({ imgData }) => {
        colours.push(imgData[0]);
        canvas.removeElements(['second']);
        canvas.updateDisplayObjectsAttributes({ x: 200 }, { displayObjectsQuery: ['cut'] });
      },
    });
    return [data.map(({ id, x, path }) => [id, Math.round(x!), path?.slice(0, 4) ?? '']), colours];
  });
  expect(seen).toEqual([
    [
      ['first', 20, ''],
      ['second', 100, ''],
      ['cut', 20, 'M20,'],
    ],
    [255, 10],
  ]);
});

// The graphics context is lost on purpose before the export starts and comes back 300 milliseconds
// later. The export must neither fail nor deliver empty pixels in between. The test makes a
// renderer of its own for this.
it('waits with a job’s pictures for a graphics card that is away', async () => {
  const seen = await inPage(async ({ CanvasRenderer, halfPicture, openCanvas }) => {
    const renderer = await CanvasRenderer.create({ resolution: 1 });
    const { canvas } = openCanvas({ renderer });
    const size = { originWidth: 100, originHeight: 100 };
    canvas.importDisplayJSON([{ type: 'BITMAP', base64: halfPicture('rgb(10, 20, 30)', 100, 100), ...size }]);
    const card = renderer.gl.getExtension('WEBGL_lose_context')!;
    // The listener is attached before the context is lost, or the event could pass unheard.
    const lost = new Promise<void>(resolve => void renderer.once('contextlost', resolve));
    card.loseContext();
    await lost;
    const data = canvas.getCanvasData({ excludeOutSide: false });
    setTimeout(() => card.restoreContext(), 300);
    const [{ imgData }] = await data;
    return [...imgData!.slice(0, 4)];
  });
  expect(seen).toEqual([10, 20, 30, 255]);
});

it('leaves fill and line of the print view out of the pixels that tools work on', async () => {
  const seen = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView('print');
    const paints = {
      fill: { visible: true, color: 0x0000ff, alpha: 0.5 },
      stroke: { visible: true, color: 0x00ff00, width: 10, alignment: 1 },
    };
    const size = { originWidth: 200, originHeight: 100, scale: { x: 0.5, y: 0.5 } };
    const record = { id: 'photo', type: 'BITMAP', x: 50, y: 50, base64: halfPicture('red', 200, 100), ...size };
    canvas.importDisplayJSON([{ ...record, ...paints }]);
    // Box and one pixel of a shot with fill and line, rounded so that both looks can be compared
    // exactly.
    const look = async () => {
      const shot = (await canvas.getSpecifiedDisplaysShotById({
        displayIds: ['photo'],
        scaleNum: 2,
        withStroke: true,
      }))!;
      const { x, y, width, height } = shot;
      const context = shot.canvas.getContext('2d')!;
      return [x, y, width, height, ...context.getImageData(40, 40, 1, 1).data].map(Math.round);
    };
    const before = await look();
    // The picture is taken out and saved again unchanged. If fill or line had been painted into
    // its pixels, they would be laid over it a second time and the second look would differ.
    const picture = (await canvas.takePicture('photo'))!;
    await canvas.saveImageProcess(picture);
    return [before, await look()];
  });
  // The line's width is given in points, 72 to 25.4 millimetres, so 10 are about 3.53. The picture
  // is 100 by 50 after scaling, but only its left half can be seen; with the line outside on both
  // sides, the box is 50 + 2 * 3.53, about 57, in both directions.
  const line = (10 * 25.4) / 72;
  expect(seen[0].slice(0, 4)).toEqual([50 - line, 50 - line, 50 + 2 * line, 50 + 2 * line].map(Math.round));
  expect(seen[1]).toEqual(seen[0]);
});

it('writes adjusted pictures into a drawing as they are seen, and others as they came', async () => {
  const seen = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView();
    const base64 = halfPicture('rgb(10, 20, 30)');
    const size = { originWidth: 100, originHeight: 100 };
    canvas.importDisplayJSON([
      { type: 'BITMAP', base64, ...size },
      { type: 'BITMAP', base64, ...size, colorInverted: true },
    ]);
    const { data } = await canvas.exportSVGString();
    // The addresses come in the order of the import: first the plain picture, which must be the
    // very same text, then the inverted one, which is decoded below to look at its pixels.
    const [plain, adjusted] = [...data.matchAll(/xlink:href="([^"]+)"/g)].map(([, address]) => address);
    const image = new Image();
    image.src = adjusted;
    await image.decode();
    const context = document.createElement('canvas').getContext('2d')!;
    context.drawImage(image, 0, 0);
    return [plain === base64, ...context.getImageData(5, 5, 1, 1).data];
  });
  expect(seen).toEqual([true, 245, 235, 225, 255]);
});

// At a scale of 1 by 0.1 the picture is ten times as wide as high. Its colour ends in the middle,
// so shortly before it the opacity must be full and shortly after it nothing; a picture enlarged
// from too few pixels would have a soft edge there.
it('exports a stretched picture as sharp as it is', async () => {
  const opacity = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView();
    const size = { originWidth: 100, originHeight: 100, scale: { x: 1, y: 0.1 } };
    canvas.importDisplayJSON([{ type: 'BITMAP', base64: halfPicture('black', 100, 100), ...size }]);
    const [{ imgData, oWidth }] = await canvas.getCanvasData({ excludeOutSide: false });
    // Four bytes make a pixel and the fourth is its opacity. For a width of 100 the two places are
    // bytes 46 * 4 + 3 = 187 and 54 * 4 + 3 = 219 of the first row.
    return [0.46, 0.54].map(place => imgData![Math.round(oWidth! * place) * 4 + 3]);
  });
  expect(opacity).toEqual([255, 0]);
});

it('paints imported gradients as they were drawn, however they are turned and stretched', async () => {
  const differences = await inPage(async ({ compareGradient }) => {
    const found: number[] = [];
    // The cases mix both kinds of units, linear and radial, with rotation, skew and uneven
    // scaling. The box is 160 by 60, not a square, so a gradient relative to the box is stretched
    // as well.
    for (const gradient of [
      '<linearGradient x1=".2" y1=".1" x2=".7" y2=".9"></linearGradient>',
      '<linearGradient gradientTransform="translate(.2 .1) rotate(30) scale(.7 1.2)"></linearGradient>',
      '<linearGradient gradientUnits="userSpaceOnUse" x2="50" gradientTransform="translate(30 50) rotate(40) skewX(20)"></linearGradient>',
      '<radialGradient cx=".3" r=".4" gradientTransform="rotate(20 .5 .5) scale(1 .5)"></radialGradient>',
      '<radialGradient gradientUnits="userSpaceOnUse" cx="0" cy="0" r="1" gradientTransform="translate(50 60) rotate(50) scale(50 20)"></radialGradient>',
    ])
      found.push(await compareGradient(gradient, { x: 10, y: 20, width: 160, height: 60 }));
    return found;
  });
  for (const difference of differences) expect(difference).toBeLessThan(2);
});

it('is hit where something can be seen', async () => {
  const hits = await inPage(async ({ BitmapElement, halfPicture }) => {
    const bitmap = new BitmapElement(halfPicture('red'));
    await bitmap.ready;
    // Places are in the picture's own pixels. Of 40 by 20 only the left 20 columns are painted: 5
    // is a hit, 30 is transparent and -1 lies outside. The mask then cuts the hits down to the
    // first ten columns, and without it 15 is a hit again.
    const at = (x: number, y: number) => bitmap.hitTest({ x, y });
    const plain = [at(5, 5), at(30, 5), at(-1, 5)];
    const mask = { type: 'RECT', width: 10, height: 10, offsetX: 0, offsetY: 0, scale: { x: 1, y: 1 } };
    bitmap.parseJSON({ mask });
    const masked = [at(5, 5), at(15, 5)];
    bitmap.parseJSON({ mask: null });
    return [plain, masked, [at(15, 5)]];
  });
  expect(hits).toEqual([[true, false, false], [true, false], [true]]);
});

it('keeps the newest of several new pictures, and the old one when a new one fails', async () => {
  const result = await inPage(async ({ BitmapElement, halfPicture, shownAt }) => {
    const bitmap = new BitmapElement(halfPicture('rgb(0, 0, 255)'), { scale: { x: 2, y: 2 } });
    await bitmap.ready;
    let updates = 0;
    bitmap.on('TEXTURE_UPDATED', () => updates++);
    // The first of the two is far larger and likely to be ready later. It must not replace the
    // newer one, and the single update shows that it never appeared.
    bitmap.parseJSON({ base64: halfPicture('rgb(255, 0, 0)', 2000, 1000) });
    bitmap.parseJSON({ base64: halfPicture('rgb(0, 255, 0)', 80, 40) });
    await bitmap.ready;
    // Leaves time for a late picture to do its damage before the look.
    await new Promise(resolve => setTimeout(resolve, 300));
    const newest = [shownAt(bitmap, 5, 5), bitmap.width, bitmap.height, updates];
    const kept = bitmap.originBase64;
    // One address has broken content, the other leads out of the page. In both cases ready must
    // still resolve, and the green picture stays together with its address.
    for (const base64 of ['data:image/png;base64,AAAA', 'http://elsewhere.example/picture.png']) {
      bitmap.parseJSON({ base64 });
      await bitmap.ready;
    }
    return [newest, [shownAt(bitmap, 5, 5), bitmap.originBase64 === kept]];
  });
  expect(result).toEqual([
    [[0, 255, 0, 255], 80, 40, 1],
    [[0, 255, 0, 255], true],
  ]);
});

it('comes back from its record as it was', async () => {
  const [record, again] = await inPage(async ({ BitmapElement, SceneNode, halfPicture }) => {
    const layer = new SceneNode();
    const mask = { type: 'CIRCLE', width: 10, height: 10, offsetX: 2, offsetY: 2, scale: { x: 1, y: 1 } };
    const first = new BitmapElement(halfPicture('red'), { x: 3, y: 4, scale: { x: 0.5, y: 2 }, tone: 9, mask });
    layer.addChild(first);
    await first.ready;
    // The clone is a snapshot that later changes can't reach, and it would throw if the record
    // held anything but plain data, such as a function.
    const stored = structuredClone(first.toJSON(layer, { texture: true }));
    const second = new BitmapElement(stored.base64, stored);
    layer.addChild(second);
    await second.ready;
    return [stored, structuredClone(second.toJSON(layer, { texture: true }))];
  });
  expect(record).toMatchObject({ width: 20, height: 40, originWidth: 40, tone: 9, mask: { type: 'CIRCLE' } });
  // One pixel is a millimetre at scale 1, so the dots per inch are 25.4 divided by the scale: 25.4
  // / 0.5 = 50.8 across and 25.4 / 2 = 12.7 down. In the same way 40 by 20 pixels become 20 by 40.
  expect(record.dpi).toEqual({ dpiX: 50.8, dpiY: 12.7 });
  expect(again).toEqual(record);
});

it('is as large as what shows through its mask, whose holes stay holes', async () => {
  const seen = await inPage(async ({ BitmapElement, halfPicture }) => {
    // A square of 20 with a hole from 5 to 15, moved by 10 into the picture. On the canvas it
    // reaches from 50 + 10 * 2 = 70 to 50 + 30 * 2 = 110, which the limits of 65 and 115 enclose.
    // The hit at 12, 20 lies in the rim, the one at 20, 20 in the hole.
    const ring = { type: 'PATH', dPath: 'M0 0H20V20H0ZM5 5H15V15H5Z', fillRule: 'evenodd', offsetX: 10, offsetY: 10 };
    const bitmap = new BitmapElement(halfPicture('red', 100, 60), { x: 50, scale: { x: 2, y: 2 }, mask: ring });
    await bitmap.ready;
    const { left, right } = bitmap.getStrokeBounds();
    return [left > 65, right < 115, bitmap.hitTest({ x: 12, y: 20 }), bitmap.hitTest({ x: 20, y: 20 })];
  });
  expect(seen).toEqual([true, true, true, false]);
});

it('traces what can be seen for the strokes of the print view', async () => {
  const box = await inPage(async ({ BitmapElement, halfPicture }) => {
    const bitmap = new BitmapElement(halfPicture('red', 100, 60), {
      viewType: 'print',
      stroke: { visible: true, width: 2 },
    });
    // The outline is found by work that goes on beside the page, so it is awaited before the path
    // is asked for. The path must end at 50, where the colour ends, not at the picture's width of
    // 100.
    await bitmap.asyncRenderComputeTask();
    const { minX, minY, maxX, maxY } = bitmap.toPathData({ useOutline: true }).getApproximateBounds().bounds;
    return [minX, minY, maxX, maxY].map(Math.round);
  });
  expect(box).toEqual([0, 0, 50, 60]);
});

it('takes a new picture into the place of the old one, under the same mask', async () => {
  const seen = await inPage(async ({ halfPicture, openCanvas, shownAt }) => {
    const { canvas } = openCanvas();
    const mask = { type: 'RECT', width: 10, height: 10, offsetX: 5, offsetY: 5, scale: { x: 1, y: 1 } };
    const old = { id: 'photo', type: 'BITMAP', x: 100, y: 50, angle: 90, brightness: 10, mask, width: 80, height: 40 };
    canvas.importDisplayJSON([{ ...old, base64: halfPicture('red', 40, 20), scale: { x: 2, y: 2 } }]);
    type Photo = InstanceType<PictureTools['BitmapElement']> &
      ReturnType<typeof canvas.getViewportDisplayObjects>[number];
    // The element is looked up anew each time, because replacing and undoing may put another
    // object under the same id.
    const photo = () => canvas.getElementById('photo') as Photo;
    await photo().ready;
    canvas.updateInitLog();
    // Bounds of the picture, the corner of its mask and the corner as the canvas tells it. All
    // must stay the same even though the new picture is square and the old one twice as wide as
    // high.
    const place = (): number[] => {
      const { x, y, width, height } = photo().getBounds();
      const { x: left, y: top } = photo().mask!.getBounds();
      const { x: right } = canvas.getDisplaysBounds(['photo']);
      return [x, y, width, height, left, top, right].map(value => Math.round(value * 100) / 100);
    };
    const before = place();
    const replace = (base64: string) =>
      canvas.updateDynamicDisplay(
        [
          {
            id: 'photo',
            type: 'BITMAP',
            sourceData: { base64, imgSize: { width: 80, height: 80 } },
            attr: { fitType: 'fill' },
          },
        ],
        { isNeedRecord: true },
      );
    const failed = await replace('data:image/png;base64,AAAA').catch(() => 'failed');
    // After the failure place and colour must be the old ones. Red is 255 here because the
    // brightness of 10 can't lift it further.
    const kept = [failed, place(), shownAt(photo(), 2, 2)[0]];
    const [ids] = await replace(halfPicture('rgb(0, 0, 100)', 80, 80));
    await photo().asyncRenderComputeTask();
    // The new picture takes over the brightness: its blue of 100 plus 40 gives 140.
    const after = [ids, place(), shownAt(photo(), 2, 2)[2], photo().brightness];
    canvas.undo();
    await photo().ready;
    return { before, kept, after, undone: [place(), shownAt(photo(), 2, 2)[0]] };
  });
  const { before } = seen;
  expect(seen.kept).toEqual(['failed', before, 255]);
  expect(seen.after).toEqual([{ photo: ['photo'] }, before, 140, 10]);
  expect(seen.undone).toEqual([before, 255]);
});

it('draws shots as the print view shows the elements, and thin lines where they must not be lost', async () => {
  const [filled, lost, kept] = await inPage(async ({ openView }) => {
    const canvas = await openView('print');
    const size = { type: 'RECT', width: 20, height: 20, scale: { x: 1, y: 1 } };
    const stroke = { visible: true, color: 0x0000ff, width: 0.001 };
    canvas.importDisplayJSON([
      { ...size, id: 'filled', fill: { visible: true, color: 0x00ff00 }, stroke: { visible: false } },
      { ...size, id: 'thin', fill: { visible: false }, stroke },
    ]);
    const coloursOf = async (id: string, ensureOnePxWidth = false) => {
      const shot = await canvas.getSpecifiedDisplaysShotById({ displayIds: [id], scaleNum: 1, ensureOnePxWidth });
      const { data } = shot!.canvas.getContext('2d')!.getImageData(0, 0, shot!.canvas.width, shot!.canvas.height);
      const sum = [0, 0, 0];
      for (let i = 0; i < data.length; i += 4)
        for (const k of [0, 1, 2]) sum[k] += (data[i + k] * data[i + 3]) / 255 ** 2;
      return sum.map(Math.round);
    };
    return [await coloursOf('filled'), await coloursOf('thin'), await coloursOf('thin', true)];
  });
  // The square of 20 by 20 covers 400 pixels; a precision of -2 allows a difference of less than
  // 50.
  expect(filled).toEqual([0, expect.closeTo(400, -2), 0]);
  expect(lost[2]).toBeLessThan(10);
  // A line one pixel wide around the square covers about 80 pixels. At its true width of 0.001
  // hardly anything is left of it, as the line above expects.
  expect(kept[2]).toBeGreaterThan(60);
});

it('shows photographs one by one: all at once would hold up the page', async () => {
  const seen = await inPage(async ({ CanvasRenderer, halfPicture, openCanvas }) => {
    const renderer = await CanvasRenderer.create({ resolution: 1 });
    const { canvas } = openCanvas({ renderer });
    const uploads: string[] = [];
    let isSameTask = false;
    const { gl } = renderer;
    const upload = gl.texImage2D.bind(gl) as (...args: unknown[]) => void;
    // Wraps the upload to note which pictures reach the graphics card. The flag is taken back by a
    // timer, that is, in a later task; a second upload in the same task still finds it set and is
    // marked. Uploads from other sources are passed through without a note.
    gl.texImage2D = (...args: unknown[]) => {
      upload(...args);
      const source = args.at(-1);
      if (!(source instanceof HTMLImageElement || source instanceof ImageBitmap)) return;
      uploads.push(`${source.constructor.name}${isSameTask ? ' beside another' : ''}`);
      isSameTask = true;
      setTimeout(() => (isSameTask = false));
    };
    const places = [50, 150, 250];
    const size = { originWidth: 2000, originHeight: 1500, scale: { x: 0.04, y: 0.04 } };
    canvas.importDisplayJSON(
      places.map((x, i) => ({ ...size, id: `${i}`, type: 'BITMAP', base64: halfPicture('red', 2000, 1500), x, y: 50 })),
    );
    const areShown = () => {
      renderer.renderNow();
      const copy = new OffscreenCanvas(renderer.width, renderer.height).getContext('2d')!;
      copy.drawImage(renderer.view, 0, 0);
      return places.every(left => {
        // Each photograph is 80 wide on the canvas and red in its left 40, so a point 10 from its
        // left edge must be red once it is shown.
        const { x, y } = canvas.viewport.toGlobal({ x: left + 10, y: 60 });
        const [red, green] = copy.getImageData(x, y, 1, 1).data;
        return red > 200 && green < 50;
      });
    };
    while (!areShown()) await new Promise(requestAnimationFrame);
    return uploads;
  });
  // Decoded bitmaps are expected, not image elements, and none with the mark of a shared task.
  expect(seen).toEqual(['ImageBitmap', 'ImageBitmap', 'ImageBitmap']);
});

it('lays the fill of the print view over a picture once, in every kind of shot', async () => {
  const colours = await inPage(async ({ halfPicture, openView }) => {
    const canvas = await openView('print');
    const fill = { visible: true, color: 0x0000ff, alpha: 0.5 };
    const size = { originWidth: 40, originHeight: 20 };
    canvas.importDisplayJSON([{ id: 'photo', type: 'BITMAP', base64: halfPicture('red'), ...size, fill }]);
    const found: number[][] = [];
    for (const mode of ['pixi', 'svg-canvas']) {
      const shot = await canvas.getSpecifiedDisplaysShotById({ displayIds: ['photo'], scaleNum: 1, mode });
      found.push([...shot!.canvas.getContext('2d')!.getImageData(10, 10, 1, 1).data]);
    }
    return found;
  });
  // Half of blue over full red gives about 128 for both. Laid over twice, the fill would leave red
  // near 64 and raise blue to about 191.
  for (const [red, , blue] of colours) for (const part of [red, blue]) expect(Math.abs(part - 128)).toBeLessThan(3);
});

it('draws an element that is on no canvas at its own size, whatever the zoom', async () => {
  const size = await inPage(async ({ openView }) => {
    const canvas = await openView();
    canvas.setZoom(3);
    const record = { type: 'RECT', width: 20, height: 10, scale: { x: 2, y: 2 } };
    const [loose] = canvas.createDisplayByJSON([record]);
    // The element's own size is 20 by 10, and the padding of 10 on each side makes it 40 by 30.
    // Neither its scale of 2 nor the zoom of 3 may enter, and asking for the pixels must not put
    // the element on the canvas.
    const { imageData } = await canvas.getDisplayRenderData(loose, { resolution: 1, padding: 10 });
    return [imageData.width, imageData.height, loose.parent];
  });
  expect(size).toEqual([40, 30, null]);
});

it('traces the opaque part of a picture up to its edge, light colours too', async () => {
  const path = await inPage(async ({ traceCanvas }) => {
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: 40, height: 30 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = 'white';
    // The white and the navy area overlap, and together they reach from 0 to 30 both ways. A
    // tracer that goes by darkness would lose the white part and begin at 10.
    context.fillRect(0, 0, 20, 30);
    context.fillStyle = 'navy';
    context.fillRect(10, 10, 20, 10);
    return traceCanvas({ canvas });
  });
  const numbers = path.match(/-?[\d.]+/g)!.map(Number);
  // Holds as long as the path is made of pairs of x and y, with no command that takes a single
  // number.
  const xs = numbers.filter((_, i) => i % 2 === 0);
  const ys = numbers.filter((_, i) => i % 2 === 1);
  expect([Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)]).toEqual([0, 30, 0, 30]);
  // One start of a line means one outline: the border between the two colours isn't traced.
  expect(path.match(/M/g)).toHaveLength(1);
});

it('goes back and forth between pictures, however fast', async () => {
  const seen = await inPage(async ({ halfPicture, openCanvas, shownAt }) => {
    const { canvas } = openCanvas();
    const photo = { id: 'photo', type: 'BITMAP', width: 40, height: 20, scale: { x: 1, y: 1 } };
    canvas.importDisplayJSON([{ ...photo, base64: halfPicture('rgb(0, 0, 255)') }], { needRecord: false });
    const element = () => canvas.getElementById('photo') as InstanceType<PictureTools['BitmapElement']> & object;
    await element().ready;
    canvas.updateInitLog();
    // The extra 100 milliseconds give a picture that finishes loading late the chance to show
    // itself wrongly.
    const look = async () => {
      await element().ready;
      await new Promise(resolve => setTimeout(resolve, 100));
      return shownAt(element(), 5, 5).slice(0, 3).join();
    };
    canvas.updateDisplayObjectsAttributes(
      { base64: halfPicture('rgb(255, 0, 0)', 80, 40) },
      { displayObjectsQuery: ['photo'] },
    );
    // The undo follows at once, while the red picture may still be loading. It must not turn up
    // afterwards over the blue one.
    canvas.undo();
    const undone = await look();
    canvas.redo();
    const redone = await look();
    canvas.undo();
    return [undone, redone, await look()];
  });
  expect(seen).toEqual(['0,0,255', '255,0,0', '0,0,255']);
});

it('tells the size of a picture that is brought back as soon as it is there', async () => {
  const width = await inPage(async ({ halfPicture, openCanvas }) => {
    const { canvas } = openCanvas();
    const photo = { id: 'photo', type: 'BITMAP', width: 40, height: 20, scale: { x: 1, y: 1 } };
    canvas.importDisplayJSON([{ ...photo, base64: halfPicture('blue') }], { needRecord: false });
    const ready = () => (canvas.getElementById('photo') as InstanceType<PictureTools['BitmapElement']> & object).ready;
    await ready();
    canvas.updateInitLog();
    const surface = Object.assign(document.createElement('canvas'), { width: 10, height: 10 });
    surface.getContext('2d')!.fillRect(0, 0, 10, 10);
    // Replaces the picture of 40 by 20 by one of 10 by 10, so the undo has a different size to
    // bring back.
    await canvas.saveImageProcess({ id: 'photo', surface, place: { x: 0, y: 0, width: 10, height: 10 } });
    const heard: unknown[] = [];
    canvas.on('SELECT_OBJECT_TRANSFORMERED', (_summary, _change, { selectedJSON }) => {
      heard.push(Math.round(selectedJSON[0].width));
    });
    canvas.undo();
    await ready();
    // The last width that listeners were told must be that of the returned picture; 10 would mean
    // that it was reported before the size was known.
    return heard.at(-1);
  });
  expect(width).toBe(40);
});

it('keeps the size of a replaced picture when the next step is undone', async () => {
  const sizes = await inPage(async ({ halfPicture, openCanvas }) => {
    const { canvas } = openCanvas();
    const [small, large] = [halfPicture('red', 10, 10), halfPicture('blue', 40, 20)];
    // Ten pixels at scale 2 make a place of 20 by 20. The new picture is 40 by 20 but has to fit
    // into that place.
    const place = { x: 0, y: 0, originWidth: 10, originHeight: 10, scale: { x: 2, y: 2 } };
    canvas.importDisplayJSON([{ id: 'a', type: 'BITMAP', base64: small, ...place }]);
    const bitmap = canvas.getElementById('a') as unknown as { ready: Promise<void> };
    const size = () => [canvas.getDisplaysBounds(['a']).width, canvas.getDisplaysBounds(['a']).height].map(Math.round);
    await bitmap.ready;
    canvas.updateSelectedAttributes({ base64: large });
    await bitmap.ready;
    const before = size();
    canvas.translateSelected({ x: 5, y: 0 });
    // Only the move is undone, not the replacement. The size must stay 20 by 20 and not be worked
    // out again from either picture's pixels.
    canvas.undo();
    await bitmap.ready;
    return [before, size()];
  });
  expect(sizes).toEqual([
    [20, 20],
    [20, 20],
  ]);
});

/**
 * The tag is left open so that its users can add attributes before closing it.
 */
const PART = '<rect width="9" height="9"';
/** Each part is shown twice by the next one. */
const doubled = (part: (id: string, other: string) => string, levels = 30) =>
  Array.from({ length: levels }, (_, level) => part(`part${level + 1}`, `part${level}`)).join('');
/** Drawings of some lines for which the browser would need hours. */
const ENDLESS = {
  copies: `<g id="part0">${PART}/></g>${doubled((id, other) => `<g id="${id}"><use href="#${other}"/><use href="#${other}"/></g>`)}<use href="#part30"/>`,
  clips: `${doubled((id, other) => `<clipPath id="${id}">${`${PART} clip-path="url(#${other})"/>`.repeat(2)}</clipPath>`)}${PART} clip-path="url(#part30)"/>`,
  'patterns of groups': `${doubled((id, other) => `<pattern id="${id}" width="9" height="9"><g style="fill: url('#${other}')">${`${PART}/>`.repeat(2)}</g></pattern>`)}${PART} fill="url(#part30)"/>`,
  'a style sheet': `<style>${doubled((id, other) => `#${id} rect { mask: url(#${other}) }`)}</style>${doubled(id => `<mask id="${id}">${`${PART}/>`.repeat(2)}</mask>`)}${PART} mask="url(#part30)"/>`,
  circles: `${doubled(id => `<g id="${id}">${doubled(other => `<use href="#${other}"/>`, 12)}</g>`, 12)}`,
};

// Doubling over 30 levels asks for 2 to the power of 30 copies, more than a billion, from a short
// text. The circles are worse: each of twelve groups uses all twelve, itself included. Such
// drawings must not be shown or written out, but their record keeps the address, so nothing of the
// user's file is lost.
it('shows the drawings of earlier versions as they were, and none that would hold up the page for ever', async () => {
  const toAddress = (content: string) =>
    `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20">${content}</svg>`)}`;
  // The red area is clipped to the left 4 columns and lies over the first blue square, so 2, 2 is
  // red. The second square is moved down by 10 and to the right by 10 through the filter, so 12,
  // 12 is blue. Nothing is left at 30, 2.
  const honest = `<defs><g id="a"><rect width="5" height="5" fill="#00f"/></g><filter id="f" width="9"><feOffset dx="10"/></filter>
    <clipPath id="c"><rect width="4" height="20"/></clipPath></defs><use href="#a"/><use href="#a" y="10" filter="url(#f)"/>
    <rect width="40" height="20" fill="red" clip-path="url(#c)" x="0"/>`;
  // A drawing can also hide inside another one as an encoded image, so looking at the outer text
  // alone wouldn't reveal the copies.
  const endless = {
    ...ENDLESS,
    'a drawing within': `<image width="9" height="9" href="${toAddress(ENDLESS.copies)}"/>`,
  };
  // The address comes from out here, which inPage() can't carry into the page. It is therefore
  // written into the source text, with JSON.stringify supplying the quotes. Colours are read only
  // if there is something to show; otherwise the field is false.
  const look = (address: string) =>
    opened.page.evaluate(
      `(async ({ BitmapElement, shownAt }) => {
        const bitmap = new BitmapElement(${JSON.stringify(address)});
        await bitmap.ready;
        const isShown = Boolean(bitmap.getTextureImageSource());
        const isKept = bitmap.toJSON(null, { texture: true }).base64 === ${JSON.stringify(address)};
        const written = String(bitmap.getSVGData().attrs['xlink:href']).length > 0;
        const colours = isShown && [[2, 2], [12, 12], [30, 2]].map(([x, y]) => shownAt(bitmap, x, y).join());
        return { isKept, written, colours, size: [bitmap.width, bitmap.height] };
      })(window)`,
    );
  expect(await look(toAddress(honest))).toEqual({
    isKept: true,
    written: true,
    colours: ['255,0,0,255', '0,0,255,255', '0,0,0,0'],
    size: [40, 20],
  });
  for (const [name, content] of Object.entries(endless))
    expect(await look(toAddress(content)), name).toMatchObject({ isKept: true, written: false, colours: false });
});
