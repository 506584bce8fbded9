export * from './clients';
export type * from './messages';
export * from './worker-basic';
export * from './worker-pool';
