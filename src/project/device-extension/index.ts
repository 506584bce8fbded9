export type * from './records';
export type * from './abilities';
export type * from './extension';
