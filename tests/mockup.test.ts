/*
 * Exercises the mock-up service directly in a browser page, without the application around it.
 * Test functions are sent into the page, work there on the service and its canvas, and return
 * plain data that is compared here. The tests form one session and need their order: the first
 * starts the mock-up, the next two go on with its design, and the last ends it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { MockupTools } from './helpers/mockup-in-page';
import { type ModulePage, openModulePage } from './helpers/module-page';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/mockup-in-page.ts');
});
afterAll(() => opened?.close());

/**
 * Sends the function's source text and calls it with the page's window, which carries the tools.
 * The function therefore can't use variables or imports of the test, and its result must survive
 * the way back as plain data.
 */
const inPage = <T>(run: (tools: MockupTools) => T | Promise<T>) =>
  opened.page.evaluate(`(${run.toString()})(window)`) as Promise<T>;

/**
 * Has no limit of its own; if the condition never comes true, the test's time limit ends it.
 */
const until = async (isSo: () => Promise<boolean>) => {
  while (!(await isSo())) await new Promise(resolve => setTimeout(resolve, 20));
};

it('lays a design in its real size onto a product of any colour', async () => {
  const found = await inPage(async ({ service, canvas, paint, colourAt }) => {
    service.startMockup({ img: paint('#ff0000', 200, 100), scaleNum: 4 });
    // A second start while the first is under way must change nothing: the red design is still
    // expected below, 200 / 4 = 50 wide.
    service.startMockup({ img: paint('#00ff00', 1, 1) });
    await service.loadMockupScene({ scene: { modelImg: paint('#c0c0c0', 400, 300) } });
    const { worldWidth, worldHeight } = canvas.viewport;
    // The product of 400 × 300 fits the 200 × 200 world as 200 × 150, which leaves bands of 25
    // above and below. The point at y = 10 lies in the upper one and stays transparent.
    const places = { print: [100, 100], product: [20, 100], band: [100, 10] };
    const look = () => {
      const { canvas: picture } = service.exportMockupPreview()!;
      return Object.fromEntries(Object.entries(places).map(([name, [x, y]]) => [name, colourAt(picture, x, y)]));
    };
    const white = look();
    // The strength is no number on purpose; the colours must come out right all the same.
    service.updateMockupPreview({ modelTint: '#000000', displacementStrength: 'abc' as never });
    const black = look();
    service.updateMockupPreview({ modelTint: '#ffffff', isMultiplyBlendMode: false });
    return {
      world: [worldWidth, worldHeight],
      width: Math.round(canvas.getRealBoundsOf(canvas.selected[0]).width),
      white,
      black,
      normal: look(),
    };
  });
  // Multiplied, red 255 on grey 192 gives 255 × 192 / 255 = 192; without multiplying it stays 255.
  // The black tint turns the product to 1,1,1 but leaves the print at 192, so the tint doesn't
  // reach the design.
  expect(found).toEqual({
    world: [200, 200],
    width: 50,
    white: { print: '192,0,0,255', product: '192,192,192,255', band: '0,0,0,0' },
    black: { print: '192,0,0,255', product: '1,1,1,255', band: '0,0,0,0' },
    normal: { print: '255,0,0,255', product: '192,192,192,255', band: '0,0,0,0' },
  });
});

it('exports what the canvas shows, at any zoom and wherever the design lies', async () => {
  const shares = await inPage(({ canvas, compareWithExport }) => {
    const [design] = canvas.selected;
    const seen = [];
    for (const [zoom, turn] of [
      [1, 0],
      [3, 0.4],
      [0.5, 2],
    ] as const) {
      canvas.setZoom(zoom);
      design.rotation = turn;
      seen.push(compareWithExport(zoom * 2));
    }
    // Turned back because the next test expects the upright design with its left edge at 75.
    design.rotation = 0;
    return seen;
  });
  for (const share of shares) expect(share).toBeLessThan(0.01);
});

it('shows the design itself only beside the product, and can undo a move', async () => {
  await inPage(({ service, paint }) =>
    service.loadMockupScene({ scene: { modelImg: paint('#ffffff', 400, 400, true) } }),
  );
  // The outline is awaited by itself, as the next step depends on knowing where the product ends.
  await until(() =>
    inPage(
      ({ canvas }) =>
        !!(canvas.getPluginByName('MockupPlugin') as never as { scene: { modelOutlinePath?: unknown } }).scene
          .modelOutlinePath,
    ),
  );
  const seen = await inPage(({ canvas, drag }) => {
    const design = canvas.selected[0];
    const look = () => [design.renderable, Math.round(canvas.getRealBoundsOf(design).x)];
    const states = [look()];
    // From 100 to -30 is a move by -130, which takes the left edge from 75 to -55, off the
    // product, and there the design itself is drawn. One undo restores both, and canUndo is false
    // then, so the whole drag counts as one step.
    drag([100, 100], [60, 60], [-30, 20]);
    states.push(look());
    canvas.undo();
    states.push(look());
    return { states, canUndo: canvas.canUndo, frame: canvas.transformer.renderable };
  });
  expect(seen).toEqual({
    states: [
      [false, 75],
      [true, -55],
      [false, 75],
    ],
    canUndo: false,
    frame: true,
  });
});

it('tells how the user has scaled the design, and leaves the canvas as it was', async () => {
  const told = await inPage(({ canvas, service }) => {
    const events: unknown[] = [];
    service.listenUserScaleChange(({ x }) => events.push(x));
    service.listenUserScaleUnsavedChange(isUnsaved => events.push(isUnsaved));
    const [design] = canvas.selected;
    const own = design.scale.x;
    // The factors are told relative to the design's scale at this point: 2, then 1, then 3. The
    // unsaved flag goes with them, false at factor 1 and again after saving.
    design.scale.set(own * 2);
    design.scale.set(own);
    design.scale.set(own * 3);
    const { diffScale } = service.saveUserScale()!;
    // Saving has made the tripled size the new base, so the last difference is 1 while designScale
    // still tells the total of 3.
    const end = service.endMockup()!;
    const { worldWidth, offsetY } = canvas.viewport;
    return {
      events,
      diffScale,
      designScale: end.designScale,
      last: end.scaleInfos.diffScale,
      worldWidth,
      offsetY,
      left: canvas.getInteractiveElements().length,
      again: service.endMockup() ?? null,
    };
  });
  expect(told).toEqual({
    events: [2, true, 1, false, 3, true, false],
    diffScale: { x: 3, y: 3 },
    designScale: { x: 3, y: 3 },
    last: { x: 1, y: 1 },
    worldWidth: 400,
    offsetY: expect.any(Number),
    left: 0,
    again: null,
  });
});
