export { CrowdNode } from './crowd-node';
export { Change, type SceneObserver } from './change';
export { GraphicsNode, type FillStyle, type GraphicsData, type LineStyle } from './graphics-node';
export {
  SceneInteraction,
  ScenePointerEvent,
  type ScenePointerEventType,
  type SourcePointerEvent,
} from './interaction';
export { LabelNode, type LabelStyle } from './label-node';
export { Picture } from './picture';
export { SceneNode, type HitArea } from './scene-node';
export { ShadedNode, type Shading } from './shaded-node';
export { ShapePath, Verb, VERB_SIZE } from './shape-path';
export { SpriteNode, TilingSpriteNode } from './sprite-node';
