import { pick } from 'lodash-es';
import type { SceneElement, ToolCanvas } from '../contracts';
import { CANVAS_EVENT, EDIT_MODE } from '../enums';
import { createDisplayByType } from '../model/kinds';
import type { QCanvas } from './q-canvas';

/** What the canvas does for its tools. */
export const ordersTo = (canvas: QCanvas) =>
  ({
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
      if (element && withGroup) canvas.selectSameGroup(element);
      else canvas.selected = element ? [element] : [];
    },
    showFrame(isShown) {
      canvas.setEnableTransformer(isShown);
      if (canvas.textCurve) canvas.textCurve.visible = isShown;
    },

    record: (elements, step, options) => canvas.recordOperationLogWithProps(elements as SceneElement[], step, options),
    recordId: () => canvas.generatorRecordId(),

    backToSelecting(options) {
      canvas.updateSubEditMode(null, { ...options });
      canvas.updateEditMode(EDIT_MODE.SELECT);
    },
    reportEdit(changedAttrs) {
      const summary = { getData: () => canvas.selectionSummary() };
      canvas.emit(CANVAS_EVENT.SELECT_OBJECT_TRANSFORMERED, summary, changedAttrs);
    },
  }) satisfies ToolCanvas as ToolCanvas;

/** The same, where an order that fails stops nothing: half an edit would leave the canvas unusable. */
export const canvasForTools = (canvas: QCanvas): ToolCanvas =>
  new Proxy(ordersTo(canvas), {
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
