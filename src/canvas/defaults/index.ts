/**
 * What a canvas, an element or a tool starts from; given options override it key by key. Nothing changes these objects:
 * whoever needs an own one takes a deep copy. Colours are 0xRRGGBB, lengths millimetres unless pixels are named.
 */

export * from './canvas';
export * from './elements';
export * from './pictures';
export * from './buttons';
