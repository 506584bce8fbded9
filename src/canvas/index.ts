/** What the canvas engine offers to the rest of the pages. */
import './model/factory';

export { QCanvas } from './manager/q-canvas';
export { MASK_EDITING_CONFIG } from './manager/mask-editing-config';
export { GuideLinePlugin } from './manager/plugins/guide-line-plugin';
export { MeasurePlugin } from './manager/plugins/measure-plugin';
export { RULER_GUIDE_HISTORY_COMMAND, RULER_PLUGIN_ACTION } from './manager/plugins/ruler-guide-manager';
export { RulerPlugin } from './manager/plugins/ruler-plugin';
export { setUpCanvasEngine } from './manager/set-up-engine';
export {
  Button,
  ButtonGroup,
  CANVAS_TOOLS,
  COMPOUND_PATH_EDIT_PLUGIN_CONFIG,
  TextEditPlugin,
  Transformer,
  VECTOR_DRAW_PLUGIN_CONFIG,
} from './tools';
export { previewGraphics } from './debug';
export { PathData } from './geometry/path-data';
export { getGraphicsCurveSetting, setGraphicsCurvesSetting } from './geometry/curve-settings';
export { deepCopy } from './model/deep-copy';
export { DIContainer, SKIA_BOOL_WORKER, updateGlobalConfig } from './model/core';
export { qCanvasShotObject } from './model/element-set';
export { bytesToBase64Url, loadImg } from './model/image-routines';
export { DPATH_AUTO_OPTIMIZE_CONFIG } from './model/path-element';
export { ColorUtil } from './model/svg-import/colour-util';
export { TextGlyphs } from './model/text/text-glyphs';
export { toPath } from '@/io/svg';

export { DEFAULT_OUTLINE_SCALE, DEFAULT_RULER_CONFIG, DEFAULT_TEXT, DEFAULT_TEXT_STYLE } from './defaults';
export {
  ALIGN_TYPE,
  ASSISTANT_EVENT,
  BATCH_CREATE_TYPE,
  BOOL_OP,
  BUILD_IN_PLUGIN_EVENT,
  CANVAS_EVENT,
  CHANGE_LAYER_TYPE,
  DISPLAY_VIEW_TYPE,
  EDIT_MODE,
  FLIP_TYPE,
  GradientType,
  HANDLE_MODE,
  IMAGE_PROCESS_TOOL,
  MODE_EVENT,
  OBJECT_ACTION,
  PaintType,
  PATH_CONTROL_POINT_TYPE,
  RULER_POSITION,
  SUB_EDIT_MODE,
  UNDO_HISTORY_EVENT,
  VectorModel,
  ViewportAlignOption,
} from './enums';
