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

/** Each of what follows has a renderer of its own, which goes afterwards. */
async function withRenderer<Result>(use: (renderer: CanvasRenderer) => Result): Promise<Result> {
  const renderer = await CanvasRenderer.create({ ...SIZE, resolution: 1 });
  try {
    return use(renderer);
  } finally {
    renderer.destroy();
  }
}

/** What is shown at some places once it is drawn, as "red,green,blue". */
function coloursAt(renderer: CanvasRenderer, places: readonly (readonly [x: number, y: number])[]): string[] {
  renderer.renderNow();
  const copy = document.createElement('canvas').getContext('2d')!;
  copy.drawImage(renderer.view, 0, 0);
  return places.map(([x, y]) => [...copy.getImageData(x, y, 1, 1).data].slice(0, 3).join());
}

const drawSquare = (stage: SceneNode, x: number, colour: number) =>
  stage.addChild(new GraphicsNode().beginFill(colour).drawRect(x, 0, 50, 50));

/** Shows one stage, changes it while another is shown, and returns to it. */
const changeHidden = () =>
  withRenderer(renderer => {
    const look = () =>
      coloursAt(
        renderer,
        [10, 110, 210].map(x => [x, 10] as const),
      );
    const [stage, other] = [new SceneNode(), new SceneNode()];
    const first = drawSquare(stage, 0, 0xff0000);
    const removed = drawSquare(stage, 100, 0x00ff00);
    renderer.show(stage);
    const before = look();
    renderer.show(other);
    const hidden = look();
    first.fillTint = 0x800000;
    removed.destroy();
    drawSquare(stage, 200, 0x0000ff);
    renderer.show(stage);
    return { before, hidden, after: look() };
  });

/** Takes pictures of a square, which lies elsewhere on its stage: their sizes, and whether three places are red. */
const extractSquare = () =>
  withRenderer(renderer => {
    const stage = new SceneNode();
    stage.position.set(70, 30);
    const square = stage.addChild(new GraphicsNode().beginFill(0xff0000).drawRect(0, 0, 2.6, 2.6));
    square.position.set(50, 50);
    const pictures = [
      renderer.extract(square, { resolution: 10 }),
      renderer.extract(stage, { region: { x: 49.5, y: 49.5, width: 3.59, height: 0.9 }, resolution: 10 }),
    ];
    return pictures.map(picture => {
      const context = picture.getContext('2d')!;
      const isRed = (x: number) => context.getImageData(x, picture.height - 1, 1, 1).data[0] > 200;
      return [picture.width, picture.height, isRed(2), isRed(20), isRed(picture.width - 2)];
    });
  });

/** The colour of something half transparent in a picture of it, in eighths of its values. */
const extractHalfTransparent = () =>
  withRenderer(renderer => {
    const square = new GraphicsNode().beginFill(0xff8800).drawRect(0, 0, 4, 4);
    square.fillTintAlpha = 0.5;
    const { data } = renderer.extract(square).getContext('2d')!.getImageData(2, 2, 1, 1);
    return [...data].map(value => Math.round(value / 8));
  });

/** The colours of a half-transparent line on its way, at its corners and where it crosses itself. */
const toneOfCrossing = () =>
  withRenderer(renderer => {
    const line = new GraphicsNode().lineStyle({ width: 20, color: 0xffffff });
    line.moveTo(20, 20).lineTo(120, 120).lineTo(120, 20).lineTo(20, 120);
    line.lineTintAlpha = 0.5;
    line.lineTint = 0xff0000;
    const stage = new SceneNode();
    stage.addChild(line);
    renderer.show(stage);
    return coloursAt(renderer, [
      [40, 40],
      [70, 70],
      [120, 70],
      [118, 110],
      [40, 100],
    ]);
  });

/** How far the corners of a round letter, enlarged by the text that it stands in, cut into its true outline; in pixels. */
const roughnessOfLetter = () =>
  withRenderer(renderer => {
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
    const isFilledTo = (pixels: number) =>
      Array.from({ length: 720 }, (_, i) => (i * Math.PI) / 360).every(angle =>
        shape.contains(Math.cos(angle) * (1 - pixels / 2300), Math.sin(angle) * (1 - pixels / 2300)),
      );
    return [0.1, 0.3, 1, 3, 10, 100].find(isFilledTo);
  });

/** The colours of two squares after a change, between which a node fails to be drawn. */
const drawBesideFailing = () =>
  withRenderer(renderer => {
    const stage = new SceneNode();
    const squares = [0, 100, 200].map(x => drawSquare(stage, x, 0xffffff));
    renderer.show(stage);
    renderer.renderNow();
    squares[1].prepareDrawing = () => {
      throw new Error('This node fails.');
    };
    for (const square of squares) square.fillTint = 0x0000ff;
    return coloursAt(
      renderer,
      [10, 210].map(x => [x, 10] as const),
    );
  });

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
