export * from './outline';
export * from './path-boolean';
export * from './pending-tasks';
export * from './shapes';
export * from './tracing';
