/** Names of batch designs, and what a new one begins with. */

export const varSourceType = {
  TEXT: 'TEXT',
  BITMAP: 'BITMAP',
  VECTOR: 'VECTOR',
} as const;
export type varSourceType = (typeof varSourceType)[keyof typeof varSourceType];

export const ETableRowOrigin = {
  import: 'import',
  add: 'add',
} as const;
export type ETableRowOrigin = (typeof ETableRowOrigin)[keyof typeof ETableRowOrigin];

export const ECanvasType = {
  currentCanvas: 'currentCanvas',
  newCanvas: 'newCanvas',
} as const;
export type ECanvasType = (typeof ECanvasType)[keyof typeof ECanvasType];

export const IEntryType = {
  BATCH_PROCESSING: 'BATCH_PROCESSING',
  BATCH_TEMPLATE: 'BATCH_TEMPLATE',
} as const;
export type IEntryType = (typeof IEntryType)[keyof typeof IEntryType];

export const TABS = {
  STEP_ONE: 'step1',
  STEP_TWO: 'step2',
  STEP_THREE: 'step3',
  EMPTY: 'empty',
} as const;
export type TABS = (typeof TABS)[keyof typeof TABS];

/** How copies are arranged by default, spacings in millimetres. */
export const defaultSettingParams = { rowsNumber: 1, rowsSpacing: 1, columnsNumber: 1, columnsSpacing: 1 };
export type ArrangeSettings = typeof defaultSettingParams;

/** Where the pieces go, and on how many canvases. Copy before changing. */
export const defaultStepTreeData = { canvasType: ECanvasType.currentCanvas as ECanvasType, canvasNum: 1 };
