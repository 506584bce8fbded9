export * from './handle-table';
export * from './measure';
export { OrientedBounds } from './oriented-bounds';
export { resizeElementsToSize, SelectionTransformer, type SelectionTransformerOptions } from './selection-transformer';
export { Transformer, type TransformType } from './transformer';
export { TransformerHandle } from './transformer-handle';
export type { TransformerOptions } from './transformer-options';
export { TransformerWireframe } from './transformer-wireframe';
