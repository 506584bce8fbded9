export * from './colour-util';
export * from './gradients';
export * from '../node-tree';
export * from './preload-fonts';
export * from './svg-attributes';
export * from './svg-paint';
export * from './svg-text';
