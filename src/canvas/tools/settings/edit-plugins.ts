/**
 * Holds the settings and strings by which the compound path, tangent line, vector drawing and text
 * editing tools are addressed and tuned. The two configurations are plain mutable objects shared
 * by reference, so a change has to be made on the object itself and before its values are read.
 * The message, command and mode tables are readonly to the type checker only; as const does not
 * freeze them at run time.
 */
export interface CompoundPathEditReport {
  type: string;
  id: string | null;
  contourNum: number;
  /** Undo or redo has begun or ended the edit. */
  isByHistory: boolean;
}

export const COMPOUND_PATH_EDIT_PLUGIN_CONFIG: {
  displayLayerAlpha: number;
  completeRealTimeRenderMaxGraphicsPoints: number;
  renderThrottleDelay: number;
  enableDoubleClickEndEdit: boolean;
  lifecycle?: { onStartEdit?(edit: CompoundPathEditReport): void; onEndEdit?(edit: CompoundPathEditReport): void };
} = {
  displayLayerAlpha: 0.3,
  /** With more points than this the result is drawn only when a drag ends. */
  completeRealTimeRenderMaxGraphicsPoints: 100000,
  /** Milliseconds. */
  renderThrottleDelay: 8,
  enableDoubleClickEndEdit: false,
};

export const VECTOR_DRAW_PLUGIN_CONFIG = {
  showAuxiliaryGraphic: true,
  circleAnchorConf: { radius: 5, hitArea: 5 },
  rectAnchorConf: { w: 8, h: 8, hitAreaW: 8, hitAreaH: 8 },
};

/**
 * Begins with a small letter, the next name with a capital; string comparison minds the case, so
 * use the constants.
 */
export const COMPOUND_PATH_EDIT_PLUGIN_NAME = 'compoundPathEditPlugin';
export const TANGENT_LINE_EDIT_PLUGIN_NAME = 'TangentLineEditPlugin';

export const COMPOUND_PATH_EDIT_MESSAGE = {
  START_EDIT: 'COMPOUND_PATH_EDIT_START_EDIT',
  END_EDIT: 'COMPOUND_PATH_EDIT_END_EDIT',
} as const;
export const COMPOUND_PATH_EDIT_COMMAND = {
  START_EDIT: 'StartCompoundPathEdit',
  END_EDIT: 'EndCompoundPathEdit',
  ADD_PATH: 'CompoundPathEditAddPaths',
  REMOVE_PATH: 'CompoundPathEditRemovePaths',
} as const;
export const TANGENT_LINE_PLUGIN_MODE = { DRAW: 'DRAW', CLEAR: 'CLEAR' } as const;
export const TEXT_EDIT_MESSAGE = { START_EDIT: 'TEXT_EDIT_START_EDIT', END_EDIT: 'TEXT_EDIT_END_EDIT' } as const;
