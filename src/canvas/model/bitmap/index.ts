export { BitmapElement, CanvasPicture } from './bitmap-element';
export { isTrustedPicture } from './image-loading';
export * from './kernels';
