/** The sub-edit modes; importing this makes them all known to the mode manager. */
export * from './text-edit';
export * from '../vector';
export * from '../compound-path';
export * from '../tangent-line';
