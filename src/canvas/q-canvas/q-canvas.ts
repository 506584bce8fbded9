/*
 * Puts the canvas class together from a core that holds the state and a list of mix-ins that bring
 * the operations. While this module loads, `applyMixins` adds the listed classes to `QCanvas`, and
 * the interface of the same name gives the type checker their members. Only then can an instance
 * be built: its constructor sets up the core and after that the events. The first two imports
 * bring in no names and run for their effects alone.
 */
import '../model/factory';
import '../tools/modes';
import type { ElementRecord } from '../contracts';
import { CanvasExportMixin } from '../formats/canvas-export';
import { CanvasShotsMixin } from '../formats/canvas-shots';
import { PrintImageMixin } from '../formats/print-image';
import { StoredCanvasMixin } from '../formats/stored-canvas';
import { CanvasSvgMixin } from '../formats/svg';
import { applyMixins, type AllOf } from './apply-mixins';
import { AttributesMixin } from './attributes';
import { BatchCreateMixin } from './batch-create';
import { BooleanOperationsMixin } from './boolean-operations';
import { CanvasCore } from './canvas-core';
import { CanvasEventsMixin } from './canvas-events';
import { CentralAxisMixin } from './central-axis';
import { CommandsMixin } from './commands';
import { DisplayLayerMixin } from './display-layer';
import { DrawingOrderMixin } from './drawing-order';
import { ElementsMixin } from './elements';
import { GroupLayerMixin } from './group-layer';
import { GroupsMixin } from './groups';
import { OperationStackMixin } from './history';
import { ImageProcessMixin } from './image-process';
import { CanvasMessageMixin } from './messages';
import type { CanvasOptions } from './options';
import { PasteMixin } from './paste';
import { PluginManagerMixin } from './plugins';
import { PointerEventsMixin } from './pointer-events';
import { BitmapMaskMixin } from './bitmap-masks';
import { OutlineMixin } from './outlines';
import { ResourceLoadingMixin } from './resource-loading';
import { SelectionMixin } from './selection';
import { SubPathPickingMixin } from './sub-path-picking';
import { TextOutlinesMixin } from './text-outlines';
import { TryingOnMixin } from './trying-on';
import { FrameEventsMixin } from './frame-events';
import { KeysMixin } from './keys';
import { MaskEditingMixin } from './mask-editing';
import { VisibilityMixin } from './visibility-and-lock';
import { ObjectTreeMixin } from './object-tree';
import { NewContentMixin } from './new-content';
import { ShapeCopiesMixin } from './shape-copies';
import { OutlinePointsMixin } from './outline-points';
import { BackdropMixin } from './backdrop';
import { ViewSettingsMixin } from './view-settings';
import { DisplayConfigMixin } from './display-config';
import { BoundsMixin } from './bounds';
import { ToolModesMixin } from './tool-modes';
import { PickingMixin } from './picking';
import { DrawingByPointerMixin } from './drawing-by-pointer';
import { ViewMixin } from './view';

/**
 * One drawing surface of a project. The state is in `CanvasCore`; each mix-in adds a family of operations to it, and
 * they call each other through `this`.
 */
export class QCanvas extends CanvasCore {
  /**
   * The order matters: event handlers are attached to what `init` has built, such as the viewport.
   */
  constructor(options: CanvasOptions) {
    super();
    this.init(options);
    this.setupEvents();
  }

  /** Place of the canvas in the page. */
  get view(): HTMLElement | null {
    return this.app.view;
  }

  /** What tool bars show. */
  get currentState(): ElementRecord {
    // Put together anew at each read, so a caller holds a snapshot that doesn't follow later
    // changes.
    const { viewport } = this;
    return {
      hasBackground: !!viewport.backgroundSprite,
      backgroundVisible: this.backgroundVisible(),
      enableCombine: this.isSelectionClosed(),
      scaled: viewport.scaled,
      enableMoveBack: false,
      enableMoveForward: false,
      enableRedo: this.canRedo,
      enableUndo: this.canUndo,
      enableSelectElements: this.enableSelectElements,
      viewportWidth: viewport.worldWidth,
      viewportHeight: viewport.worldHeight,
      viewportContentWidth: viewport.worldContentWidth,
      viewportContentHeight: viewport.worldContentHeight,
      viewportWorldPadding: viewport.worldPadding,
      isMultiSelectMode: this.isMultiSelectMode,
      ...this.getSelectedData(),
    };
  }
}

/**
 * The single list for both run time and types: a class entered here has its methods applied below
 * and its members declared in the interface. A mix-in that is only imported adds nothing. The
 * mix-ins name `QCanvas` as the type of `this` and can import it with `import type`, which leaves
 * no circular import at run time.
 */
const MIXINS = [
  OperationStackMixin,
  OutlineMixin,
  PointerEventsMixin,
  CanvasEventsMixin,
  CentralAxisMixin,
  BatchCreateMixin,
  BitmapMaskMixin,
  CanvasExportMixin,
  CanvasShotsMixin,
  PrintImageMixin,
  CanvasSvgMixin,
  StoredCanvasMixin,
  PluginManagerMixin,
  CanvasMessageMixin,
  GroupLayerMixin,
  DrawingOrderMixin,
  PasteMixin,
  ImageProcessMixin,
  ResourceLoadingMixin,
  DisplayLayerMixin,
  ViewMixin,
  SelectionMixin,
  ElementsMixin,
  GroupsMixin,
  AttributesMixin,
  BooleanOperationsMixin,
  TextOutlinesMixin,
  TryingOnMixin,
  SubPathPickingMixin,
  CommandsMixin,
  FrameEventsMixin,
  KeysMixin,
  MaskEditingMixin,
  VisibilityMixin,
  ObjectTreeMixin,
  NewContentMixin,
  ShapeCopiesMixin,
  OutlinePointsMixin,
  BackdropMixin,
  ViewSettingsMixin,
  DisplayConfigMixin,
  BoundsMixin,
  ToolModesMixin,
  PickingMixin,
  DrawingByPointerMixin,
] as const;

/**
 * Merges with the class above, which is why `this.setupEvents()` and `this.canUndo` type-check
 * there. The compiler takes these members on trust and doesn't look for an implementation, so the
 * interface and the call below must use the same list.
 */
export interface QCanvas extends AllOf<(typeof MIXINS)[number]> {}

// Has to stay at module level, after the class and the list: both are constants of this module and
// can't be used before their declarations have run. Importers get the class with its operations in
// place; for example, `registerPlugin` from `PluginManagerMixin` can be called on a canvas as soon
// as it is constructed.
applyMixins(QCanvas, MIXINS);
