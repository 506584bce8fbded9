/** What the parts of the canvas know of each other. */

export type * from './element';
export type * from './renderer';
export type * from './viewport';
export type * from './modes';
export type * from './tool-canvas';
export type * from './plugins';
export type { ElementRecord } from '../model/element';
