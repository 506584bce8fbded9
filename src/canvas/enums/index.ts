/**
 * Names that the canvas, its plug-ins, its mode manager and the pages around it compare, send and partly store. The
 * values are fixed, misspelt ones included: stored projects and device extensions hold them.
 */

export * from './events';
export * from './messages';
export * from './modes';
export * from './commands';
export * from './drawn-tools';
