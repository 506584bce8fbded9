/*
 * Draws the same grid of curves with four libraries and times the first frame, panning and
 * dragging one path. Each subject builds its own stage, draws once, and then hands its steps to
 * `measureFrames`, which waits between frames without counting the wait. `window.measure` runs the
 * subjects one after another and collects their answers by name. Each cleans up before the next
 * begins, so they don't share the page's time.
 */
import { Canvas as FabricCanvas, Path as FabricPath } from 'fabric';
import Konva from 'konva';
import { Container, Graphics, WebGLRenderer } from 'pixi.js';
import { GraphicsNode, SceneNode, ShapePath } from '@/canvas/scene';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { median } from './median';

// 10,000 curved paths in our canvas, in a plain PixiJS stage, in fabric and in konva: script time a frame while the whole
// drawing is panned, and while one path is dragged.

const COUNT = 10_000;

const SIZE = { width: 1200, height: 800 };

/**
 * 125 columns and 80 rows, 9 apart: number 5000 lies at (0, 360), and the last one still fits into
 * the 1200 × 800 picture.
 */
const place = (i: number) => ({ x: (i % 125) * 9, y: Math.floor(i / 125) * 9 });
const curve = 'M0 4 C0 0 8 0 8 4 C8 8 4 8 4 5 C4 2 1 8 0 4 Z';

/**
 * The same points as `curve`; the two must change together, or the libraries would draw different
 * things.
 */
function shape(): ShapePath {
  return new ShapePath()
    .moveTo(0, 4)
    .bezierCurveTo(0, 0, 8, 0, 8, 4)
    .bezierCurveTo(8, 8, 4, 8, 4, 5)
    .bezierCurveTo(4, 2, 1, 8, 0, 4)
    .closePath();
}

const pause = () => new Promise(resolve => setTimeout(resolve));

/** The first step may take longer (`begin`); the others count. */
async function measureFrames(frames: number, draw: (step: number) => void) {
  const times: number[] = [];
  for (let i = 0; i < frames; i++) {
    const begin = performance.now();
    draw(i);
    times.push(performance.now() - begin);
    await pause();
  }
  // The first step is kept apart: 20 frames leave 19 for the median, and the 4 of the slower
  // libraries leave 3.
  const [begin, ...rest] = times;
  return { begin, median: median(rest) };
}

/** A tenth of their time is wanted: a few frames tell. */
const PEER_FRAMES = 4;
const FRAMES = 20;

/** Leaves out the filling of pixels, which takes seconds a frame where there is no graphics card. */
const drawNothing = (gl: WebGL2RenderingContext) => gl.enable(gl.RASTERIZER_DISCARD);

async function ours() {
  const renderer = await CanvasRenderer.create({ ...SIZE });
  drawNothing(renderer.gl);
  const stage = new SceneNode();
  const viewport = stage.addChild(new SceneNode());
  // Panning changes only this node's position and none of the 10,000 below it; `plainStage` uses a
  // render group for the same purpose.
  viewport.movesAsWhole = true;
  const layer = viewport.addChild(new SceneNode());
  layer.sortableChildren = true;
  const nodes = Array.from({ length: COUNT }, (_, i) => {
    const node = new GraphicsNode().lineStyle({ native: true, color: 0xffffff }).drawShape(shape());
    node.lineTint = 0x28be44;
    node.position.copyFrom(place(i));
    // Equal to the order of adding, so sorting the layer leaves the paths as they are.
    node.zIndex = i;
    return layer.addChild(node);
  });
  renderer.show(stage);
  // The first picture is timed by itself, because everything has to be prepared for it.
  const begin = performance.now();
  renderer.renderNow();
  const first = performance.now() - begin;
  const pan = await measureFrames(FRAMES, step => {
    viewport.x = step;
    renderer.renderNow();
  });
  const drag = await measureFrames(FRAMES, step => {
    // The path in the middle of the order, number 5000, moves from x 300 to 319 while the others
    // stay.
    nodes[COUNT >> 1].x = 300 + step;
    renderer.renderNow();
  });
  renderer.destroy();
  return { first, pan, drag };
}

async function plainStage() {
  const renderer = new WebGLRenderer();
  await renderer.init({ ...SIZE, antialias: true });
  drawNothing(renderer.gl);
  const stage = new Container();
  // PixiJS applies a render group's position on the graphics card, so a pan needn't work out the
  // children again.
  const viewport = stage.addChild(new Container({ isRenderGroup: true }));
  const graphics = Array.from({ length: COUNT }, (_, i) => {
    const item = new Graphics()
      .moveTo(0, 4)
      .bezierCurveTo(0, 0, 8, 0, 8, 4)
      .bezierCurveTo(8, 8, 4, 8, 4, 5)
      .bezierCurveTo(4, 2, 1, 8, 0, 4)
      .closePath()
      .stroke({ pixelLine: true, color: 0x28be44 });
    item.position.copyFrom(place(i));
    return viewport.addChild(item);
  });
  // The dragged path gets a render group of its own, in its old place among the others. The group
  // goes in at 5000 before the path leaves the viewport, so it stays between its neighbours 4999
  // and 5001, and a step changes only the group's position.
  const moved = viewport.addChildAt(new Container({ isRenderGroup: true }), COUNT >> 1);
  moved.addChild(graphics[COUNT >> 1]);
  const begin = performance.now();
  renderer.render({ container: stage });
  const first = performance.now() - begin;
  const pan = await measureFrames(FRAMES, step => {
    viewport.x = step;
    renderer.render({ container: stage });
  });
  const drag = await measureFrames(FRAMES, step => {
    // This shifts the group and not the path, so the path goes on from its own place at x 0.
    moved.x = step;
    renderer.render({ container: stage });
  });
  renderer.destroy({ removeView: true });
  return { first, pan, drag };
}

async function fabric() {
  const element = document.createElement('canvas');
  // Without this setting, adding paths would ask for drawing by itself; here `renderAll` alone
  // decides when that happens.
  const canvas = new FabricCanvas(element, { ...SIZE, renderOnAddRemove: false });
  const paths = Array.from({ length: COUNT }, (_, i) => {
    const { x, y } = place(i);
    return new FabricPath(curve, {
      left: x,
      top: y,
      fill: '',
      stroke: '#28be44',
      strokeWidth: 1,
      objectCaching: false,
    });
  });
  canvas.add(...paths);
  const begin = performance.now();
  canvas.renderAll();
  const first = performance.now() - begin;
  const pan = await measureFrames(PEER_FRAMES, step => {
    // The fifth number of the matrix is the shift to the right, so the paths keep their own
    // coordinates.
    canvas.viewportTransform = [1, 0, 0, 1, step, 0];
    canvas.renderAll();
  });
  const drag = await measureFrames(PEER_FRAMES, step => {
    paths[COUNT >> 1].set({ left: 300 + step });
    canvas.renderAll();
  });
  await canvas.dispose();
  return { first, pan, drag };
}

async function konva() {
  // The container never joins the document, which is enough for timing the script.
  const container = document.createElement('div');
  const stage = new Konva.Stage({ container, ...SIZE });
  const layer = new Konva.Layer();
  stage.add(layer);
  const paths = Array.from({ length: COUNT }, (_, i) => {
    const path = new Konva.Path({ ...place(i), data: curve, stroke: '#28be44', strokeWidth: 1 });
    layer.add(path);
    return path;
  });
  const begin = performance.now();
  // `draw` works at once, whereas `batchDraw` would wait for a frame and escape the clock.
  layer.draw();
  const first = performance.now() - begin;
  const pan = await measureFrames(PEER_FRAMES, step => {
    layer.x(step);
    layer.draw();
  });
  const drag = await measureFrames(PEER_FRAMES, step => {
    paths[COUNT >> 1].x(300 + step);
    layer.draw();
  });
  stage.destroy();
  return { first, pan, drag };
}

const subjects = { ours, plainStage, fabric, konva };

Object.assign(window, {
  // Runs all four by default; `['ours', 'konva']` measures just those two.
  measure: async (names = Object.keys(subjects) as (keyof typeof subjects)[]) => {
    const found: Record<string, object> = {};
    for (const name of names) found[name] = await subjects[name]();
    return found;
  },
});
