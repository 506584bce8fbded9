export * from './characters';
export * from './glyph-set';
export * from './text-arc';
export { TextElement } from './text-element';
export * from './text-glyphs';
export * from './text-metrics';
export * from './text-records';
export * from './text-style';
