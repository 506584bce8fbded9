import { ELEMENT_LINE_STYLE, NODE_NAME } from '../../defaults';
import { GraphicsNode, SceneNode, TilingSpriteNode, type Picture } from '../../scene';

interface Size {
  width: number;
  height: number;
}

/** The group of the image tools: a checkerboard, and above it what is edited. */
export function createImageProcessContainer({ width, height }: Size, backdrop: Picture | null): SceneNode {
  const container = new SceneNode();
  container.name = NODE_NAME.IMAGE_PROCESS;
  const tiles = container.addChild(new TilingSpriteNode(backdrop, width, height));
  tiles.name = NODE_NAME.ALPHA_BACKDROP;
  tiles.interactive = false;
  return container;
}

/** What the cutter darkens; hidden until it works. */
export function createCutterShadow({ width, height }: Size): GraphicsNode {
  const shadow = new GraphicsNode().beginFill(0, 0.4).drawRect(0, 0, width, height);
  shadow.name = NODE_NAME.SHADOW;
  shadow.visible = false;
  return shadow;
}

/** The eraser's outline under the pointer. */
export function drawEraserBrush(node: GraphicsNode, size: number): void {
  node
    .clear()
    .lineStyle(ELEMENT_LINE_STYLE)
    .drawCircle(0, 0, (size || 1) / 2);
}

/** One step of the image tools' own history. */
export interface ImageToolSnapshot {
  curTool: string;
  curImageData: ImageData;
  curCanvasWidth: number;
  curCanvasHeight: number;
  curDisplayX: number;
  curDisplayY: number;
}
