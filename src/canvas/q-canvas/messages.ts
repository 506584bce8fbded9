import { pick } from 'lodash-es';
import { BezierCurveUtil } from '@/geometry/bezier';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { CanvasPlugin, CanvasRequest, PluginMessage, SceneElement } from '../contracts';
import {
  BUILD_IN_PLUGIN_EVENT,
  CANVAS_EVENT,
  DISPLAY_CONTAINER,
  DISPLAY_SCOPE,
  GUIDE_LINE_ACTION,
  IMPORT_ACTION,
  MODE_ACTION,
  OBJECT_ACTION,
  PLUGIN_REGISTRY_ACTION,
  RECORD_ACTION,
  SELECTION_ACTION,
  TEXT_CURVE_ACTION,
  TRACKING_ACTION,
  TRANSFORMER_ACTION,
  VECTOR_DRAW_TRACKING_EVENT,
  VECTOR_TRACKING_EVENT,
  VIEW_ACTION,
  ZOOM_ACTION,
} from '../enums';
import { getElementPathString } from '../formats/element-path-string';
import { checkElementRecords } from '../model/check-record';
import { ListMultiMap } from '../model/multi-map';
import { hitCurveOnDisplays } from '../model/segment-hits';
import { createDisplayByType } from '../model/kinds';
import type { SceneNode } from '../scene';
import type { QCanvas } from './q-canvas';
import { ordersTo } from './tool-canvas';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

/** What a request answers: the reply without its name, or nothing when none is sent. */
type Answer = { result?: unknown; [field: string]: unknown } | void;
type Handler = (canvas: QCanvas, data: any) => Answer;

/**
 * The canvas's answers to its plug-ins and modes. A request is handled, and its answer delivered, while the sender's
 * `emit` still runs: senders read the answer on the next line.
 */
const HANDLERS: Record<string, Handler> = {
  // ---- selection
  [SELECTION_ACTION.SELECT]: (canvas, elements) => ordersTo(canvas).select(elements),
  [SELECTION_ACTION.SELECT_REMOVE]: (canvas, elements: SceneElement[]) => {
    const rest = canvas.transformer.selected.filter(element => !elements.includes(element));
    if (rest.length !== canvas.transformer.selected.length) canvas.transformer.selected = rest;
  },
  [SELECTION_ACTION.EXEC_SELECT]: (canvas, { obj, withGroup = true } = {}) => ordersTo(canvas).pick(obj, withGroup),
  [SELECTION_ACTION.CUR_SELECT_ELES]: canvas => ({ result: canvas.selected }),
  [SELECTION_ACTION.SEL_REGIONAL_ELEMENTS]: (canvas, { startPoint, endPoint }) => {
    const targets = canvas
      .getSelectionActiveTargets()
      .filter(({ visible, enableTransform }) => visible && enableTransform);
    return { result: canvas.viewport.getRegionalElements(startPoint, endPoint, targets) ?? [] };
  },

  // ---- modes
  [MODE_ACTION.BACK_TO_NORMAL_SELECT]: (canvas, options) => ordersTo(canvas).backToSelecting(options),
  [MODE_ACTION.GET_MODE_MANAGER]: canvas => ({ result: canvas.modeManager }),
  [MODE_ACTION.UPDATE_SUB_EDIT_MODE]: (canvas, { mode, options } = {}) =>
    canvas.updateSubEditMode(mode || null, options ?? {}),
  [MODE_ACTION.UPDATE_EDIT_MODE]: (canvas, { mode }) => canvas.updateEditMode(mode),
  [MODE_ACTION.SUB_EDIT_MODE_END]: (canvas, { changedAttrs } = {}) => ordersTo(canvas).reportEdit(changedAttrs),

  // ---- history
  [RECORD_ACTION.RECORD]: (canvas, { props, ignoreSelected, objs, options }) => {
    const record = typeof props === 'function' ? props(canvas.modeManager) : props;
    if (ignoreSelected) canvas.recordFinalOperationLog(record, options);
    else canvas.recordOperationLogWithProps(objs, record ?? {}, options);
  },
  [RECORD_ACTION.GENERATOR_RECORD_ID]: (canvas, { cb }) => cb(canvas.generatorRecordId()),
  [RECORD_ACTION.UNDO]: canvas => canvas.undo(),
  [RECORD_ACTION.REDO]: canvas => canvas.redo(),

  // ---- elements
  [OBJECT_ACTION.QUERY]: (canvas, { targets, containers }) => {
    const layers: SceneNode[] | undefined = containers?.flatMap((name: string) =>
      name === DISPLAY_CONTAINER.VIEWPORT
        ? canvas.viewport
        : name === DISPLAY_CONTAINER.TEMP_LAYER
          ? canvas.tempLayer
          : [],
    );
    const found = canvas.getViewportDisplayObjects(targets).filter(element => !layers || isBelow(element, layers));
    return { result: new ListMultiMap(found, ({ id }: SceneElement) => id) };
  },
  [OBJECT_ACTION.CREATE]: (canvas, { params, withLayerTag }) => {
    const { type, options } = params;
    const layer = options && withLayerTag ? ordersTo(canvas).currentLayer() : {};
    return { result: createDisplayByType(type, options && { ...options, ...layer }) };
  },
  [OBJECT_ACTION.DESTROY]: (canvas, { objs, options = {} }) => {
    const { needRecord = false, needEmit = true, ...rest } = options;
    canvas.removeElements(objs, needRecord, needEmit, rest);
  },
  [OBJECT_ACTION.HIT_PATH_ON_POINT]: (canvas, { ele, point, distThreshold }) => ({
    result: ele && point ? canvas.getSubPathIndexByPoint(point, ele, { distThreshold }) : null,
  }),
  [OBJECT_ACTION.REFRESH_DISPLAYS_ATTR]: (canvas, { displays, attrs }) => canvas.refreshDisplaysAttr(displays, attrs),
  [OBJECT_ACTION.GET_DISPLAY_DPATH]: (canvas, { displays, relativeEle = canvas.viewport, options }) => ({
    result: displays.map((element: SceneElement) => getElementPathString(element, relativeEle, options)),
  }),
  [OBJECT_ACTION.GET_POINT_ON_CURVE_INFO]: (_canvas, { point, cps }) => ({
    result: new BezierCurveUtil().calControlPOfNodeAdd(cps, point),
  }),
  [IMPORT_ACTION.IMPORT_DISPLAY_JSON]: (canvas, { data, options }) => ({
    result: canvas.importDisplayJSON(checkElementRecords(data).records, options),
  }),

  // ---- what is shown
  [VIEW_ACTION.ADD_CHILD]: (canvas, { type, objs, options = {} }) => {
    const { autoSelected, ignoreUpdateZOrder, ignoreBeforeHook, skipBeforeAdd, beforeAddActions } = options;
    const elements: SceneElement[] = [objs].flat();
    checkContainer(type);
    for (const element of elements)
      if (type === DISPLAY_CONTAINER.VIEWPORT)
        canvas.addToDisplayLayer(element, { autoSelected, ignoreUpdateZOrder, ignoreBeforeHook });
      else {
        if (!skipBeforeAdd) canvas.beforeAddToDisplayLayer(element, beforeAddActions);
        canvas.tempLayer.addChild(element);
      }
  },
  [VIEW_ACTION.REMOVE_CHILD]: (canvas, { type, objs }) => {
    checkContainer(type);
    for (const element of [objs].flat())
      if (type === DISPLAY_CONTAINER.VIEWPORT) canvas.removeDisplay(element);
      else canvas.tempLayer.removeChild(element);
  },
  [VIEW_ACTION.HIT_ELEMENT]: (canvas, input) => ({ element: canvas.getPenetrableElement(input) }),
  [VIEW_ACTION.GET_INTERACT_ELEMENT]: (canvas, { scope = DISPLAY_SCOPE.DISPLAY_LAYER, options } = {}) => ({
    result: canvas.viewport.getInteractiveElements({ ...options, scope }),
  }),
  [VIEW_ACTION.GET_ELEMENT]: (canvas, { options, scope } = {}) => ({
    result: canvas
      .queryElement({ displays: options?.displays, scope })
      .filter(({ name }: SceneNode) => name !== 'emptyLayer'),
  }),
  [VIEW_ACTION.CHANGE_CURSOR]: (canvas, { type } = {}) => canvas.viewport.updateCursor(type ?? 'default'),
  [VIEW_ACTION.DISPLAY_LAYER_TRANSLUCENT]: (canvas, { translucent, excludes = [] }) => {
    const excluded = new Set(
      excludes.map((item: string | SceneElement) => (typeof item === 'string' ? item : item.id)),
    );
    for (const element of canvas.getInteractiveElements())
      if (!excluded.has(element.id)) element.alpha = translucent ? 0.3 : 1;
  },
  [VIEW_ACTION.CUR_LAYER_CONFIG]: (canvas, { attrs }) => ({ result: pick(canvas.configManager.displayConfig, attrs) }),
  [VIEW_ACTION.INTERACTIVE_CHILDREN]: (canvas, { displays, interactive }) => {
    for (const element of canvas.getViewportDisplayObjects(displays)) element.interactiveChildren = interactive;
  },
  [VIEW_ACTION.HIT_CURVE_ON_DISPLAY]: (canvas, { threshold = 5, point, relativeObj = canvas.viewport }) => {
    const pointInLine = { x: 0, y: 0 };
    const elements = canvas.getInteractiveElements();
    const hitDisplayInfos = hitCurveOnDisplays(elements, point, threshold, relativeObj, pointInLine);
    return { hitResult: hitDisplayInfos ? { hitDisplayInfos, pointInLine } : null };
  },
  [VIEW_ACTION.CANVAS_CONFIG]: (canvas, { cb }) => cb(canvas.canvasOptions),
  [VIEW_ACTION.UPDATE_THUMBNAIL]: (canvas, { displays }) => canvas.emitThumbnailChanged(displays),
  [TRANSFORMER_ACTION.CHANGE_VISIBLE]: (canvas, visible) => {
    if (typeof visible === 'boolean') canvas.setEnableTransformer(visible);
  },
  [TRANSFORMER_ACTION.SET_LIMTT_SIZE]: (canvas, { width, height }) => canvas.transformer.setLimitSize(width, height),
  [TRANSFORMER_ACTION.CHANGE_SIZE]: (canvas, data) => {
    canvas.emit(MESSAGE_TO_PLUGIN, { eventName: TRANSFORMER_ACTION.CHANGE_SIZE, data });
  },
  [TEXT_CURVE_ACTION.CHANGE_VISIBLE]: (canvas, visible) => {
    if (typeof visible === 'boolean' && canvas.textCurve) canvas.textCurve.visible = visible;
  },
  [ZOOM_ACTION.SET_ZOOM]: (canvas, { scaled, center, withEmit }) => {
    if (withEmit) canvas.setZoom(scaled, center);
    else canvas.viewport.setZoom(scaled, center);
  },
  [CANVAS_EVENT.SET_MIN_SCALED]: (canvas, data) => {
    canvas.emit(CANVAS_EVENT.SET_MIN_SCALED, { data });
  },
  [CANVAS_EVENT.TRANSFORMER_SIZE_CHANGED]: (canvas, data) => {
    canvas.emit(CANVAS_EVENT.TRANSFORMER_SIZE_CHANGED, { data });
  },

  // ---- guides, plug-ins, reports
  [GUIDE_LINE_ACTION.UPDATE_INTERNAL_DATA]: (canvas, data) => ordersTo(canvas).refreshGuides(data?.model),
  [GUIDE_LINE_ACTION.CLEAR_LINE]: canvas => {
    canvas.emit(MESSAGE_TO_PLUGIN, { eventName: GUIDE_LINE_ACTION.CLEAR_LINE });
  },
  [PLUGIN_REGISTRY_ACTION.REGISTER]: (canvas, { plugins }) => {
    for (const plugin of [plugins].flat() as CanvasPlugin[]) canvas.registerPlugin(plugin);
  },
  [PLUGIN_REGISTRY_ACTION.UNREGISTER]: (canvas, { plugins }) => {
    for (const plugin of [plugins].flat() as CanvasPlugin[]) canvas.unRegisterPlugin(plugin);
  },
  [TRACKING_ACTION.EVENT_TRACKING]: (canvas, { eventName, ...data }) =>
    canvas.handleVectorEditorEventTracking(eventName, data),
  [TRACKING_ACTION.CUTTING_LINE]: canvas => {
    canvas.emit(CANVAS_EVENT.PLUGIN_EVENT, { type: TRACKING_ACTION.CUTTING_LINE });
  },
};

export class CanvasMessageMixin {
  setupMessages(this: QCanvas): void {
    console.debug('[ QCanvas Message ] setup messages');
    this.on(MESSAGE_TO_PLUGIN, (message: PluginMessage) => {
      for (const plugin of [...this.plugins]) plugin.onMessage?.(message);
    });
    this.on(MESSAGE_TO_MAIN, (message: CanvasRequest) => {
      try {
        this.handleMessageToMain(message);
      } catch (error) {
        console.error(`The canvas could not handle the request "${message?.eventName}":`, error);
      }
    });
  }

  handleMessageToMain(this: QCanvas, { eventName, data, source }: CanvasRequest): void {
    if (!Object.hasOwn(HANDLERS, eventName)) {
      console.debug(`[ QCanvas Message ] no such request: ${eventName}`);
      return;
    }
    const answer = HANDLERS[eventName](this, data);
    if (answer) this._replyMessageToPlugin({ eventName, ...answer }, source);
  }

  _replyMessageToPlugin(this: QCanvas, reply: PluginMessage, source?: CanvasRequest['source']): void {
    for (const plugin of [...this._iteratePlugin(source)]) plugin.emit?.(MESSAGE_TO_PLUGIN, reply);
  }

  *_iteratePlugin(this: QCanvas, source?: CanvasRequest['source']): Generator<CanvasPlugin> {
    const names = source === undefined || source === null ? null : [source].flat();
    for (const plugin of this.plugins) if (!names || names.includes(plugin.name)) yield plugin;
  }

  /** A notice to the plug-ins around an operation that replaces elements. */
  sendOperationMessage(
    this: QCanvas,
    type: string,
    data: { addIDs: string[]; removeIDs: string[] },
    phase: 'before' | 'after',
    actionTag?: string | null,
  ): void {
    this.emit(MESSAGE_TO_PLUGIN, {
      eventName: CANVAS_EVENT.OPERATION_EXEC,
      data: { type, data, phase, actionTag },
    });
  }

  /** "all" gives the leaves of a layer; ids give those nodes themselves, containers too. */
  queryElement(
    this: QCanvas,
    { displays = ['all'], scope = DISPLAY_SCOPE.DISPLAY_LAYER as string }: { displays?: string[]; scope?: string },
  ): SceneElement[] {
    const filter = displays.includes('all') ? null : new Set(displays);
    const walk = (node: SceneNode): SceneNode[] => {
      if (filter?.has(node.id)) return [node];
      const isLeaf = !node.children.length || node.type === DISPLAY_TYPE.TEXT || node.type === DISPLAY_TYPE.BITMAP;
      if (isLeaf) return filter ? [] : [node];
      return node.children.flatMap(walk);
    };
    return walk(this.viewport.getContainer(scope)) as SceneElement[];
  }

  /** Reports of the vector editor to the page. */
  handleVectorEditorEventTracking(this: QCanvas, name: string, data: Record<string, unknown> = {}): void {
    const hooks = this.canvasOptions.vectorEditorConfig?.lifeCycleConfig;
    if (name === VECTOR_TRACKING_EVENT.anchorTypeChanged) hooks?.onAnchorTypeChange?.(data.type);
    else if (name === VECTOR_TRACKING_EVENT.addNode) hooks?.onAnchorAdd?.();
    else if (name === VECTOR_TRACKING_EVENT.fusionNode) hooks?.onFusionNode?.();
    else if (name === VECTOR_DRAW_TRACKING_EVENT.exitVectorDraw) hooks?.onExitVectorDraw?.();
    else if (name === VECTOR_TRACKING_EVENT.parseNode) hooks?.parseNode?.(data);
  }
}

function checkContainer(type: string): void {
  if (!Object.values<string>(DISPLAY_CONTAINER).includes(type)) throw new Error(`There is no container "${type}".`);
}

function isBelow(node: SceneNode, ancestors: readonly SceneNode[]): boolean {
  for (let up = node.parent; up; up = up.parent) if (ancestors.includes(up)) return true;
  return false;
}
