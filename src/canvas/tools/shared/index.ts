export * from './button-theme';
export * from './gradient-axis';
export * from './image-data-hooks';
export * from './labels';
export * from './mockup-debug';
