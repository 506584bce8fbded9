import { Matrix, type MatrixLike } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { DEFAULT_COLOR_NAME, DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT, CANVAS_EVENT, DISPLAY_EVENT, SUB_EDIT_MODE } from '../enums';
import { isGroupTag } from '../grouping';
import { getMatrixWithin } from '../model/element-transform';
import type { SceneNode } from '../scene';
import { applyRecord } from './element-placement';
import type { QCanvas } from './q-canvas';

/** "selected", "all", one id or element, or a list of them. */
export type ElementQuery = string | SceneElement | readonly (string | SceneElement)[] | null | undefined;

export interface AddOptions {
  autoSelected?: boolean;
  /** Keep the element's place in the drawing order. */
  ignoreUpdateZOrder?: boolean;
  /** Done to the element before it is shown. */
  beforeActions?: { action(element: SceneElement): void }[];
  ignoreBeforeHook?: boolean;
  ignoreAfterHook?: boolean;
  needEmit?: boolean;
  fromProjectInit?: boolean;
  formHistory?: boolean;
}

/** How elements enter and leave the display layer, and how they are found there. */
export class DisplayLayerMixin {
  addToDisplayLayer(this: QCanvas, element: SceneElement, options: AddOptions = {}): void {
    const { autoSelected = true, beforeActions = [] } = options;
    if (!options.ignoreBeforeHook) this.beforeAddToDisplayLayer(element, beforeActions);
    this.viewport.addToLayer(element);
    if (!options.ignoreUpdateZOrder) this.updateAllDisplaysOrder();
    if (element.interactive && autoSelected) this.selected = [element];
    if (!options.ignoreAfterHook) this.afterAddToDisplayLayer(element, options);
  }

  /** Gives elements the canvas's configuration and runs the actions on them, before they are shown. */
  beforeAddToDisplayLayer(
    this: QCanvas,
    elements: SceneElement | SceneElement[],
    actions: AddOptions['beforeActions'] = [],
  ): void {
    for (const element of [elements].flat()) {
      for (const part of interactiveParts(element)) this.commonActionToDisplay(part);
      for (const { action } of actions) action(element);
    }
  }

  /** What came together is told at once: a drawing has thousands. */
  afterAddToDisplayLayer(this: QCanvas, added: SceneElement | SceneElement[], options: AddOptions = {}): void {
    const { needEmit = true, fromProjectInit = false, formHistory = false } = options;
    const elements = [added].flat();
    if (!elements.length) return;
    const parts = elements.flatMap(interactiveParts);
    if (needEmit)
      this.emit(CANVAS_EVENT.NEW_DISPLAYS_ADDED, this.recordsOf(parts, { texture: true }), {
        canvasId: this.id,
        fromProjectInit,
        formHistory,
      });
    this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
      eventName: CANVAS_EVENT.NEW_DISPLAYS_ADDED,
      data: parts.map(({ id }) => ({ id })),
    });
    this.emitThumbnailChanged(parts);
  }

  commonActionToDisplay(this: QCanvas, element: SceneElement): void {
    const { enableShowFill = true, originLayerData: _layers, ...config } = this.configManager.displayConfig;
    element.interactive = true;
    const isBitmap = element.type === DISPLAY_TYPE.BITMAP;
    const { lineColor = config.lineColor, fillColor = config.fillColor } = this.processingLooks.get(element.id) ?? {};
    const attributes: ElementRecord = {
      ...config,
      lineColor,
      fillColor,
      isFill: enableShowFill && !!element.isFill,
      layerColor: element.layerColor || config.layerColor,
      layerTag: element.layerTag || config.layerTag,
    };
    if (!isBitmap) attributes.enableFill = this.globalManager.enableFill;
    // Reading restyles the element: ten thousand of them are opened faster when nothing is read that is so already.
    const present = element as ElementRecord;
    const changes = Object.entries(attributes).filter(
      ([key, value]) => present[key] !== value && (key !== 'hoverColor' || key in element),
    );
    if (changes.length) element.parseJSON(Object.fromEntries(changes));
    if (!isBitmap && !element.hitArea && !(element.enableFill && element.isFill)) element.addHitArea?.();
    this.registerLayer(element.layerTag);
  }

  /** Makes the layer's entry when it has none. One that a step empties and fills again keeps its place in the job. */
  registerLayer(this: QCanvas, layerTag: string | undefined): void {
    if (!layerTag || Object.hasOwn(this.layerMap, layerTag)) return;
    const orders = Object.values(this.layerMap).map(({ order }) => order);
    const former = this.operationStack.top?.layerData?.[layerTag];
    if (former && !orders.includes(former.order)) {
      this.layerMap[layerTag] = { ...former };
      return;
    }
    const highest = Math.max(0, ...orders);
    this.layerMap[layerTag] = {
      name: this.layerNamesRecord[layerTag] ?? DEFAULT_COLOR_NAME[layerTag] ?? layerTag,
      order: highest + 1,
      visible: true,
    };
  }

  /** Takes one element off the canvas for good, with parents that it leaves empty. */
  removeDisplay(this: QCanvas, element: SceneElement): void {
    this.viewport.removeElement(element);
  }

  /** Every element of the canvas, those of the temporary layer left out. */
  getInteractiveElements(
    this: QCanvas,
    options?: Parameters<QCanvas['viewport']['getInteractiveElements']>[0],
  ): SceneElement[] {
    return this.viewport.getInteractiveElements(options);
  }

  /** The elements that a query names; without one, all. Ids that nothing has are skipped. */
  getViewportDisplayObjects(this: QCanvas, query?: ElementQuery): SceneElement[] {
    if (query === 'selected') return [...this.selected];
    if (query === undefined || query === null || query === 'all') return this.getInteractiveElements();
    const wanted = typeof query === 'string' || !Array.isArray(query) ? [query as string | SceneElement] : query;
    if (wanted.includes('all')) return this.getInteractiveElements();
    if (wanted.every(item => typeof item !== 'string')) return wanted.filter(element => !element.destroyed);
    const byId = new Map(this.getInteractiveElements().map(element => [element.id, element]));
    for (const element of interactiveParts(this.tempLayer)) if (!byId.has(element.id)) byId.set(element.id, element);
    return wanted.flatMap(item => (typeof item === 'string' ? (byId.get(item) ?? []) : item));
  }

  getElementById(this: QCanvas, id: string): SceneElement | undefined {
    return this.getViewportDisplayObjects([id])[0];
  }

  /** All elements with the element's tag; an ungrouped one alone. */
  getGroupElements(this: QCanvas, element: SceneElement): SceneElement[] {
    const { groupTag } = element;
    if (!isGroupTag(groupTag)) return [element];
    const members = this.getInteractiveElements().filter(other => other.groupTag === groupTag);
    // A contour that is being edited stands outside the layer.
    return members.length ? members : [element];
  }

  recordsOf(this: QCanvas, elements: readonly SceneElement[], options = { texture: false }): ElementRecord[] {
    return elements.map(element => this.recordOf(element, options));
  }

  /** What an array preview hides for the moment is not hidden for the document. */
  recordOf(this: QCanvas, element: SceneElement, options?: { texture: boolean; glyphs?: boolean }): ElementRecord {
    const record: ElementRecord =
      this.recordBehindLook(element, options?.glyphs) ?? element.toJSON(this.viewport, options);
    const visible = this.sourceDisplaysVisibleState[element.id];
    return visible === undefined ? record : { ...record, visible };
  }

  getMultiDisplayJSON(this: QCanvas, query: ElementQuery, options?: { texture: boolean }): ElementRecord[] {
    return this.recordsOf(this.getViewportDisplayObjects(query), options);
  }

  /** The selection's records, or nothing without a selection. */
  exportSelectedJSON(this: QCanvas, options?: { texture: boolean }): ElementRecord[] | undefined {
    return this.selected.length ? this.recordsOf(this.selected, options) : undefined;
  }

  /** The element's record with its exact matrix, as history keeps it. */
  snapshotOf(this: QCanvas, element: SceneElement): ElementRecord {
    // Letters are drawn anew from the text: hundreds of steps with their outlines would fill the memory.
    const record = this.recordOf(element, { texture: true, glyphs: false });
    record.matrixByViewport = plainMatrix(getMatrixWithin(element, this.viewport));
    const { awaitedPicture, awaitsGlyphs } = element as { awaitedPicture?: string; awaitsGlyphs?: boolean };
    if (awaitedPicture) this.awaitPicture(element, record, awaitedPicture);
    if (awaitsGlyphs) awaitGlyphs(element, record);
    return record;
  }

  /** The step has changed the picture, though it is still on its way. It will have the same size, but other pixels. */
  awaitPicture(this: QCanvas, element: SceneElement, record: ElementRecord, awaited: string): void {
    record.base64 = awaited;
    const { originWidth: width, originHeight: height, matrixByViewport, scale } = record;
    element.once(DISPLAY_EVENT.TEXTURE_UPDATED, () => {
      const { base64, originWidth, originHeight, mask } = element.toJSON(this.viewport, { texture: true });
      if (base64 !== awaited || !originWidth || !originHeight) return;
      const factor = { x: width / originWidth, y: height / originHeight };
      const stretch = new Matrix(factor.x, 0, 0, factor.y);
      Object.assign(record, { originWidth, originHeight, mask });
      record.scale = { x: scale!.x * factor.x, y: scale!.y * factor.y };
      record.matrixByViewport = plainMatrix(Matrix.product(matrixByViewport, stretch));
    });
  }

  applyRecordTo(this: QCanvas, element: SceneElement, record: ElementRecord): void {
    applyRecord(element, record, this.viewport);
  }
}

/** A step has a text without a width. One that is centred, or ends at the right, will lie elsewhere. */
const awaitGlyphs = (element: SceneElement, record: ElementRecord): void => {
  element.once(DISPLAY_EVENT.GLYPHS_DRAWN, (shift: PointLike) => {
    const { x = 0, y = 0, matrixByViewport: matrix } = record;
    Object.assign(record, { x: x + shift.x, y: y + shift.y });
    record.matrixByViewport = { ...matrix, tx: matrix.tx + shift.x, ty: matrix.ty + shift.y };
  });
};

const plainMatrix = ({ a, b, c, d, tx, ty }: MatrixLike) => ({ a, b, c, d, tx, ty });

export const idsOf = (elements: readonly SceneElement[]): string[] => elements.map(({ id }) => id);

/** What a mode has taken out of the display layer to work on; the points of a path being edited are no elements. */
export function elementsBeingEdited(canvas: QCanvas): SceneElement[] {
  return canvas.subEditMode === SUB_EDIT_MODE.VECTOR_EDITOR ? [] : interactiveParts(canvas.tempLayer);
}

/** The elements at and below a node, outermost first; texts and bitmaps are never entered. */
export function interactiveParts(node: SceneNode): SceneElement[] {
  if (node.interactive) return [node as SceneElement];
  if (node.type === DISPLAY_TYPE.TEXT || node.type === DISPLAY_TYPE.BITMAP) return [];
  return node.children.flatMap(interactiveParts);
}
