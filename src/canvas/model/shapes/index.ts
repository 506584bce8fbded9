export * from './circle-element';
export * from './container-element';
export * from './handles';
export * from './line-element';
export * from './pen-element';
export * from './polygon-element';
export * from './rect-element';
export * from './svg-lengths';
