export { BitmapElement, CanvasPicture, getOriginSizeFromJSON, type PictureSource } from './bitmap-element';
export { isTrustedPicture } from './image-loading';
export * from './kernels';
export { FILTER_SYNC_CONFIG, type ProcessAttributes } from './process-attributes';
