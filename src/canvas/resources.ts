export { blobToDataURL, fetchArrayBuffer, fetchBytes } from './model/image-routines';
