export { BitmapElement } from './bitmap-element';
export { CanvasPicture } from './canvas-picture';
export { isTrustedPicture } from './image-loading';
export * from './kernels';
