export * from './handle-table';
export * from './measure';
export { OrientedBounds } from './oriented-bounds';
export { resizeElementsToSize, SelectionTransformer, type SelectionTransformerOptions } from './selection-transformer';
export { Transformer, type TransformerOptions, type TransformType } from './transformer';
export { TransformerHandle } from './transformer-handle';
export { TransformerWireframe } from './transformer-wireframe';
