import { GraphicsNode, LabelNode, Picture, SceneNode, ShapePath, SpriteNode } from '@/canvas/scene';
import { CanvasRenderer } from '@/canvas/scene/pixi';

const SIZE = { width: 400, height: 260 };

const pause = (delay: number) => new Promise(resolve => setTimeout(resolve, delay));

function checkedPicture(): Picture {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 64;
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#d02090';
  context.fillRect(0, 0, 64, 64);
  context.fillStyle = '#2090d0';
  context.fillRect(32, 32, 32, 32);
  return new Picture(canvas, 64, 64);
}

/** Fills, lines, pictures, a mask, a text, and a shape so large that a worker fills it. */
function makeScene(): SceneNode {
  const stage = new SceneNode();
  const viewport = stage.addChild(new SceneNode());
  viewport.movesAsWhole = true;
  const picture = checkedPicture();
  const many = new ShapePath();
  for (let i = 0; i < 300; i++) many.ellipse(220 + (i % 20) * 8, 20 + Math.floor(i / 20) * 8, 3, 3);
  viewport.addChild(
    new GraphicsNode().beginFill(0xff8800).drawCircle(50, 50, 30),
    new GraphicsNode().lineStyle(6, 0x008844).moveTo(10, 120).bezierCurveTo(40, 60, 90, 180, 120, 110),
    new GraphicsNode().beginStyledFill({ color: 0xffffff, texture: picture }).drawRect(110, 10, 64, 64),
    new GraphicsNode().lineStyle({ native: true, color: 0x0000ff }).beginFill(0x884422).drawShape(many),
  );
  const wave = new ShapePath().moveTo(10, 150);
  for (let i = 1; i <= 6000; i++) wave.lineTo(10 + i / 60, 150 + Math.sin(i / 200) * 4);
  viewport.addChild(new GraphicsNode().lineStyle(5, 0x7700aa).drawShape(wave));
  viewport.addChild(new SpriteNode(picture)).position.set(20, 170);
  const masked = viewport.addChild(new SpriteNode(picture));
  masked.position.set(120, 170);
  masked.mask = viewport.addChild(new GraphicsNode().beginFill(0).drawCircle(152, 202, 25));
  viewport.addChild(new LabelNode('Loom', { fontSize: 30, fill: 0x111111 })).position.set(220, 180);
  return stage;
}

async function open() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  document.body.append(renderer.view);
  renderer.show(makeScene());
  const takePicture = () => {
    renderer.renderNow();
    const copy = document.createElement('canvas');
    Object.assign(copy, SIZE);
    const context = copy.getContext('2d', { willReadFrequently: true })!;
    context.drawImage(renderer.view, 0, 0);
    return context;
  };
  // What large shapes are made of comes from a worker.
  const isFilled = () => {
    const picture = takePicture();
    const colours = [picture.getImageData(220, 20, 1, 1), picture.getImageData(10, 152, 1, 1)].map(({ data }) =>
      [...data].slice(0, 3).join(),
    );
    return colours.join(' ') === '136,68,34 119,0,170';
  };
  for (let i = 0; i < 300 && !isFilled(); i++) await pause(50);
  return { renderer, takePicture };
}

async function loseContext(renderer: CanvasRenderer): Promise<void> {
  const heard = (event: 'contextlost' | 'contextrestored') =>
    new Promise<void>(resolve => renderer.once(event, () => resolve()));
  const [lost, restored] = [heard('contextlost'), heard('contextrestored')];
  const extension = renderer.gl.getExtension('WEBGL_lose_context')!;
  extension.loseContext();
  await lost;
  await pause(50);
  extension.restoreContext();
  await restored;
}

function countDifferences(one: CanvasRenderingContext2D, other: CanvasRenderingContext2D): number {
  const [a, b] = [one, other].map(context => context.getImageData(0, 0, SIZE.width, SIZE.height).data);
  let count = 0;
  for (let i = 0; i < a.length; i += 4) if ([0, 1, 2].some(k => Math.abs(a[i + k] - b[i + k]) > 2)) count++;
  return count;
}

/** Shows one stage, changes it while another is shown, and returns to it. */
async function changeHidden() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const [stage, other] = [new SceneNode(), new SceneNode()];
  const first = stage.addChild(new GraphicsNode().beginFill(0xff0000).drawRect(0, 0, 50, 50));
  const removed = stage.addChild(new GraphicsNode().beginFill(0x00ff00).drawRect(100, 0, 50, 50));
  const colours = () => {
    renderer.renderNow();
    const copy = document.createElement('canvas').getContext('2d')!;
    copy.drawImage(renderer.view, 0, 0);
    return [10, 110, 210].map(x => [...copy.getImageData(x, 10, 1, 1).data].slice(0, 3).join());
  };
  renderer.show(stage);
  const before = colours();
  renderer.show(other);
  const hidden = colours();
  first.fillTint = 0x800000;
  removed.destroy();
  stage.addChild(new GraphicsNode().beginFill(0x0000ff).drawRect(200, 0, 50, 50));
  renderer.show(stage);
  const after = colours();
  renderer.destroy();
  return { before, hidden, after };
}

/** Takes pictures of a square, which lies elsewhere on its stage: their sizes, and the colours of three places. */
async function extractSquare() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const stage = new SceneNode();
  stage.position.set(70, 30);
  const square = stage.addChild(new GraphicsNode().beginFill(0xff0000).drawRect(0, 0, 2.6, 2.6));
  square.position.set(50, 50);
  const pictures = [
    renderer.extract(square, { resolution: 10 }),
    renderer.extract(stage, { region: { x: 49.5, y: 49.5, width: 3.59, height: 0.9 }, resolution: 10 }),
  ];
  renderer.destroy();
  return pictures.map(picture => {
    const context = picture.getContext('2d')!;
    const isRed = (x: number) => context.getImageData(x, picture.height - 1, 1, 1).data[0] > 200;
    return [picture.width, picture.height, isRed(2), isRed(20), isRed(picture.width - 2)];
  });
}

/** The colour of something half transparent in a picture of it. */
async function extractHalfTransparent() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const square = new GraphicsNode().beginFill(0xff8800).drawRect(0, 0, 4, 4);
  square.fillTintAlpha = 0.5;
  const { data } = renderer.extract(square).getContext('2d')!.getImageData(2, 2, 1, 1);
  renderer.destroy();
  return [...data].map(value => Math.round(value / 8));
}

/** The colours of a half-transparent line on its way, at its corners and where it crosses itself. */
async function toneOfCrossing() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const line = new GraphicsNode().lineStyle({ width: 20, color: 0xffffff });
  line.moveTo(20, 20).lineTo(120, 120).lineTo(120, 20).lineTo(20, 120);
  line.lineTintAlpha = 0.5;
  line.lineTint = 0xff0000;
  const stage = new SceneNode();
  stage.addChild(line);
  renderer.show(stage);
  renderer.renderNow();
  const copy = document.createElement('canvas').getContext('2d')!;
  copy.drawImage(renderer.view, 0, 0);
  const places = [
    [40, 40],
    [70, 70],
    [120, 70],
    [118, 110],
    [40, 100],
  ] as const;
  const tones = places.map(([x, y]) => [...copy.getImageData(x, y, 1, 1).data].slice(0, 3).join());
  renderer.destroy();
  return tones;
}

/** How far the corners of a round letter, enlarged by the text that it stands in, cut into its true outline; in pixels. */
async function roughnessOfLetter() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const stage = new SceneNode();
  const camera = stage.addChild(new SceneNode());
  camera.movesAsWhole = true;
  const text = camera.addChild(new SceneNode());
  const letter = text.addChild(new GraphicsNode().beginFill(0).drawCircle(0, 0, 1));
  renderer.show(stage);
  renderer.renderNow();
  text.scale.set(230);
  camera.scale.set(10);
  renderer.renderNow();
  const { shape } = letter.graphicsData[0];
  renderer.destroy();
  const isFilledTo = (pixels: number) =>
    Array.from({ length: 720 }, (_, i) => (i * Math.PI) / 360).every(angle =>
      shape.contains(Math.cos(angle) * (1 - pixels / 2300), Math.sin(angle) * (1 - pixels / 2300)),
    );
  return [0.1, 0.3, 1, 3, 10, 100].find(isFilledTo);
}

/** The colours of two squares after a change, between which a node fails to be drawn. */
async function drawBesideFailing() {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  const stage = new SceneNode();
  const square = (x: number) => stage.addChild(new GraphicsNode().beginFill(0xffffff).drawRect(x, 0, 50, 50));
  const first = square(0);
  const failing = square(100);
  const last = square(200);
  renderer.show(stage);
  renderer.renderNow();
  failing.prepareDrawing = () => {
    throw new Error('This node fails.');
  };
  for (const node of [first, failing, last]) node.fillTint = 0x0000ff;
  renderer.renderNow();
  const copy = document.createElement('canvas').getContext('2d')!;
  copy.drawImage(renderer.view, 0, 0);
  const colours = [10, 210].map(x => [...copy.getImageData(x, 10, 1, 1).data].slice(0, 3).join());
  renderer.destroy();
  return colours;
}

const tools = {
  drawBesideFailing,
  roughnessOfLetter,
  toneOfCrossing,
  extractHalfTransparent,
  extractSquare,
  open,
  loseContext,
  countDifferences,
  changeHidden,
};
export type DrawingTools = typeof tools;
Object.assign(window, tools, { isReady: true });
