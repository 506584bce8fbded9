/*
 * Measures three ways of reading foreign input: an SVG file served beside the page, a DXF text and
 * a bitmap. The DXF text and the bitmap are made up here, so that every run gets the same. `best`
 * times each job; for DXF and tracing the peer gets the very same input. The answer also carries
 * how many elements and outlines came out, which shows whether the work was really done.
 */
import { Helper } from 'dxf';
import Potrace from 'potrace/lib/Potrace';
import Bitmap from 'potrace/lib/types/Bitmap';
import { preprocess } from '@/io/dxf/preprocess';
import { traceOutlines } from '@/workers/trace';
import { parseSvg } from '@/canvas/formats/svg-import/clean-svg';
import { measureSvg } from '@/canvas/formats/svg-import/load-svg';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { loadPathKitOnPage } from '@/geometry/load-path-kit';

// Brings a large drawing onto the canvas, reads a DXF drawing and traces a picture; the last two beside another library.

const ENTITIES = 5000;
const SIDE = 2000;
const ROUNDS = 5;

/**
 * Keeps the shortest of five rounds, since disturbances can only add time. Awaiting `run` serves
 * plain and asynchronous jobs alike.
 */
const best = async (run: () => unknown): Promise<number> => {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const begin = performance.now();
    await run();
    times.push(performance.now() - begin);
  }
  return Math.min(...times);
};

/** Lines, circles, arcs and polylines. */
function writeDxf(): string {
  // DXF is a list of codes and values, each on its own line. Code 0 starts an entity, 8 names its
  // layer, 10 and 20 are x and y, 40 is a radius, and 50 and 51 are an arc's angles in degrees.
  const groups: (string | number)[][] = [[0, 'SECTION', 2, 'ENTITIES']];
  for (let i = 0; i < ENTITIES; i++) {
    const [x, y] = [(i % 100) * 10, Math.floor(i / 100) * 10];
    if (i % 4 === 0) groups.push([0, 'LINE', 8, 'cut', 10, x, 20, y, 11, x + 8, 21, y + 5]);
    else if (i % 4 === 1) groups.push([0, 'CIRCLE', 8, 'cut', 10, x + 4, 20, y + 4, 40, 4]);
    else if (i % 4 === 2) groups.push([0, 'ARC', 8, 'mark', 10, x + 4, 20, y + 4, 40, 4, 50, 10, 51, 200]);
    else {
      const corners = Array.from({ length: 8 }, (_, k) => [10, x + Math.cos(k) * 4, 20, y + Math.sin(k) * 4]);
      // Code 90 tells the number of corners and must agree with the 8 made above; 70 with 1 closes
      // the line.
      groups.push([0, 'LWPOLYLINE', 8, 'mark', 90, 8, 70, 1, ...corners.flat()]);
    }
  }
  return [...groups, [0, 'ENDSEC', 0, 'EOF']].flat().join('\n');
}

/** Thousands of blots of different sizes. */
function drawBlots() {
  const data = new Int8Array(SIDE * SIDE);
  for (let y = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++) {
      // The middle of the 16-pixel cell that the pixel lies in: x 20 gives 24.
      const [cx, cy] = [Math.floor(x / 16) * 16 + 8, Math.floor(y / 16) * 16 + 8];
      // The radius varies from 3.5 to 6.5, less than half a cell, so the 125 × 125 blots never
      // touch. The factor 1.3 makes them flatter than wide.
      if (Math.hypot(x - cx, (y - cy) * 1.3) < 5 + Math.sin(cx * 3 + cy) * 1.5) data[y * SIDE + x] = 1;
    }
  return { w: SIDE, h: SIDE, data };
}

function traceWithPeer({ w, h, data }: ReturnType<typeof drawBlots>): number {
  const tracer = new Potrace();
  const bitmap = new Bitmap(w, h);
  bitmap.data.set(data);
  // Sets the bitmap directly, past the peer's own loading of pictures. Its paths are found first
  // and only then turned into curves, and it gets the same 2 and 1 as `traceOutlines`.
  tracer._luminanceData = bitmap;
  Object.assign(tracer._params, { turdSize: 2, alphaMax: 1, threshold: 1, blackOnWhite: false });
  tracer._bmToPathlist();
  tracer._processPath();
  return tracer._pathlist.length;
}

Object.assign(window, {
  measure: async () => {
    await loadPathKitOnPage();
    const text = await (await fetch('/drawing.svg')).text();
    let elements = 0;
    const svg = await best(async () => {
      // Each round gets a fresh canvas, so drawings don't pile up; opening and destroying it count
      // too.
      const { canvas } = openCanvas();
      const resource = await measureSvg(parseSvg(text)!);
      elements = (await canvas.loadResToViewport('svg', resource)).length;
      canvas.destroy();
    });

    const drawing = writeDxf();
    // In turns, and until the browser has made quick code of both.
    let [dxf, dxfPeer] = [Infinity, Infinity];
    // Three turns of five rounds: the best of 15 runs for each side.
    for (let round = 0; round < 3; round++) {
      dxf = Math.min(dxf, await best(() => preprocess({ text: drawing })));
      dxfPeer = Math.min(dxfPeer, await best(() => new Helper(drawing).toSVG()));
    }

    const blots = drawBlots();
    let outlines = 0;
    const trace = await best(() => (outlines = traceOutlines(blots, 2, 1).length));
    let peerOutlines = 0;
    const tracePeer = await best(() => (peerOutlines = traceWithPeer(blots)));
    return { elements, svg, dxf, dxfPeer, trace, tracePeer, outlines, peerOutlines };
  },
});
