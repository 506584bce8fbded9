export * from './handle-table';
export * from './measure';
export { SelectionTransformer } from './selection-transformer';
