export * from './map-json';
export { placeOfFile } from './path-of-file';
export * from './read-file';
export * from './save-file';
