/** `type` of the grid, the guide lines and the rulers. */
export const BUILT_IN_PLUGIN_TYPE = 'build-in';
