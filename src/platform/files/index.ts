export { ListFile } from './list-file';
export * from './map-json';
export { CancelOpenFile, openFileDialog } from './open-file-dialog';
export { pathOfFile, placeOfFile } from './path-of-file';
export { PrefixedStorage, Storage } from './prefixed-storage';
export * from './read-file';
export * from './save-file';
