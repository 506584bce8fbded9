export * from './codes';
export * from './map-json';
export { CancelOpenFile, openFileDialog } from './open-file-dialog';
export { pathOfFile } from './path-of-file';
export { posterize, type PosterizedImage } from './posterize';
export { PrefixedStorage, Storage } from './prefixed-storage';
export { projectCache } from './project-cache';
export * from './read-file';
export * from './save-file';
