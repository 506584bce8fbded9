/*
 * Turns the orders that tools give into calls on a QCanvas, so that a tool works against the
 * ToolCanvas contract and need not hold the canvas. ordersTo builds the plain table, whose entries
 * mostly hand their arguments straight on. canvasForTools wraps that table in a Proxy that catches
 * and logs what an order throws. No state is kept here: selection, modes, history and plug-ins
 * stay with the canvas.
 */
import { pick } from 'lodash-es';
import type { SceneElement, ToolCanvas } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, EDIT_MODE, GUIDE_LINE_ACTION, SUB_EDIT_MODE } from '../enums';
import { createDisplayByType } from '../model/kinds';
import type { QCanvas } from './q-canvas';

const { MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;
/** Name of the plug-in that a device extension brings for lead-in lines. */
const TANGENT_LINE_PLUGIN = 'TangentLineViewPlugin';
const FADED = 0.3;

/** What the canvas does for its tools. */
export const ordersTo = (canvas: QCanvas): ToolCanvas => ({
  find: id => (id === undefined ? undefined : canvas.getElementById(id)) as never,
  findNodes: ids => canvas.queryElement({ displays: ids }),
  hit: press => canvas.getPenetrableElement(press),
  create: (type, options) => createDisplayByType(type, options) as never,
  add: (element, options) => canvas.addToDisplayLayer(element as SceneElement, options),
  destroy: (element, options) => void canvas.removeElements([element as SceneElement], false, true, options),
  updateThumbnail: element => canvas.emitThumbnailChanged([element]),
  currentLayer: () => pick(canvas.configManager.displayConfig, 'layerTag', 'layerColor'),

  select: elements => void (canvas.transformer.selected = elements as SceneElement[]),
  pick(element, withGroup) {
    // Without an element the selection is emptied, whatever withGroup says.
    if (element && withGroup) canvas.selectSameGroup(element);
    else canvas.selected = element ? [element] : [];
  },
  showFrame: isShown => canvas.setEnableTransformer(isShown),
  showCurveHandle(isShown) {
    if (canvas.textCurve) canvas.textCurve.visible = isShown;
  },

  record: (elements, step, options) => canvas.recordOperationLogWithProps(elements as SceneElement[], step, options),
  recordStep: step => canvas.recordFinalOperationLog(step),
  recordId: () => canvas.generatorRecordId(),

  updateEdit: (mode, options = {}) => canvas.updateSubEditMode(mode, options),
  backToSelecting(options) {
    // The sub-edit mode is left first, so that it gets the options. finishCurMode, which
    // updateEditMode may call, would leave it without any.
    canvas.updateSubEditMode(null, { ...options });
    canvas.updateEditMode(EDIT_MODE.SELECT);
  },
  editingPlugin: () => canvas.modeManager.curSubEditMode?.curPlugin,
  pluginOfMachine: name => canvas.canvasOptions?.extConfig?.getPlugin?.(name),
  register: plugin => canvas.registerPlugin(plugin),
  unregister: plugin => canvas.unRegisterPlugin(plugin),
  // The excepted element keeps its alpha, but its children are switched off and on like those of
  // the others.
  setAside(isAside, except) {
    for (const element of canvas.getInteractiveElements()) {
      element.interactiveChildren = !isAside;
      if (element.id !== except?.id) element.alpha = isAside ? FADED : 1;
    }
  },
  refreshGuides(model) {
    // In the vector editor the plug-ins are only told to update their data; the model asked for is
    // not used there.
    if (canvas.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR) {
      canvas.emit(MESSAGE_TO_PLUGIN, { eventName: GUIDE_LINE_ACTION.UPDATE_INTERNAL_DATA });
      return;
    }
    const { selected, unSelected } = canvas.transformer;
    const usual = canvas.getPluginByName(TANGENT_LINE_PLUGIN) ? 'tangentLine' : 'normal';
    canvas.emit(MESSAGE_TO_PLUGIN, {
      eventName: 'TOGGLE_MODEL',
      data: { model: model ?? usual, selected, unSelected },
    });
  },
  reportEdit(changedAttrs, options) {
    // The summary is worked out only when a listener calls getData, and so describes the selection
    // at that moment.
    const summary = { getData: () => canvas.selectionSummary() };
    canvas.emit(CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED, summary, changedAttrs, options);
  },
});

/** The same, where an order that fails stops nothing: half an edit would leave the canvas unusable. */
export const canvasForTools = (canvas: QCanvas): ToolCanvas =>
  new Proxy(ordersTo(canvas), {
    // Each property read gives a function, also for a name that has no order. The order is looked
    // up within the try, so calling an unknown name is logged like an order that throws. In both
    // cases the tool gets undefined and has to cope with that.
    get:
      (orders, name) =>
      (...args: unknown[]) => {
        try {
          return (Reflect.get(orders, name) as (...args: unknown[]) => unknown)(...args);
        } catch (error) {
          console.error(`The canvas could not do what a tool wants, "${String(name)}":`, error);
        }
      },
  });
