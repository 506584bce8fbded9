/** The tools of the canvas. `CANVAS_TOOLS` is what `setUpCanvasEngine` hands to every canvas. */
import { AlignController } from './align';
import { ArrayCreator } from './arrays';
import { BitmapBrushTools } from './brushes';
import type { CanvasToolSet } from '../contracts';
import { GradientEditor } from './gradient-editor';
import { CanvasInteractionManager } from './input/canvas-interaction-manager';
import './modes';
import { ModeManager } from './modes/mode-manager';
import { TextCurveHandle } from './text-curve';
import { calculateGroupOrientedBounds, resizeElementsToSize, SelectionTransformer } from './transformer';
import { CanvasStage } from './view/canvas-stage';
import { CanvasViewport } from './view/canvas-viewport';
import { CentralAxis } from './view/central-axis';
import { SelectionRectangle } from './view/selection-rectangle';

export * from './settings';
export * from './snapping';
export * from './transformer';
export { TextEditPlugin } from './modes';
export { TEXT_CURVE_EVENT, TEXT_CURVE_HANDLE_DEFAULTS, TextCurveHandle } from './text-curve';
export { Button, type ButtonOptions } from './view/button';
export { ButtonGroup, type ButtonGroupOptions } from './view/button-group';
export { createRotatorHandle, createTextCurveHandle } from './view/handle-buttons';
/**
 * The names in this list are imported above because `CANVAS_TOOLS` needs them as local bindings,
 * and are passed on from there. `TextCurveHandle` is in the set but not here: a re-export above
 * already carries it, and exporting one name explicitly twice is a syntax error.
 */
export {
  AlignController,
  ArrayCreator,
  BitmapBrushTools,
  CanvasInteractionManager,
  CanvasStage,
  CanvasViewport,
  CentralAxis,
  GradientEditor,
  ModeManager,
  SelectionRectangle,
};

/**
 * The entries are the imported bindings themselves; nothing is constructed here, so creating tools
 * is left to whoever receives the set. The annotation holds it to `CanvasToolSet`, so the two
 * change together.
 */
export const CANVAS_TOOLS: CanvasToolSet = {
  CanvasInteractionManager,
  CanvasStage,
  CanvasViewport,
  SelectionTransformer,
  SelectionRectangle,
  TextCurveHandle,
  ModeManager,
  AlignController,
  ArrayCreator,
  CentralAxis,
  BitmapBrushTools,
  GradientEditor,
  calculateGroupOrientedBounds,
  resizeElementsToSize,
};
