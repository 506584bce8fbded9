import { clamp } from 'lodash-es';
import type { PointLike } from '@/geometry/point';
import { alignOffset, fitSizeTo, placeBoxAtPoint, type Size } from '@/geometry/sizes';
import type { ElementRecord, SceneElement } from '../contracts';
import '../formats/load-bitmap';
import '../formats/svg-import/load-svg';
import { SUB_EDIT_MODE } from '../enums';
import { loadResource } from '../formats/resource-loaders';
import { ascending } from '../grouping';
import { getMatrixWithin } from '../model/element-transform';
import { TextElement } from '../model/text/text-element';
import type { SceneNode } from '../scene';
import { type ElementQuery, interactiveParts } from './display-layer';
import type { QCanvas } from './q-canvas';
import { moveUnit, sizeUnit } from './unit-geometry';

export interface PlaceOptions {
  query?: ElementQuery;
  width?: number;
  height?: number;
  fitSize?: { width?: number; height?: number };
  /** Shrinks what is larger than the work area, and enlarges nothing. */
  fitToViewPort?: boolean;
  fitViewportRatio?: number;
  offsetX?: number | string;
  offsetY?: number | string;
  alignMode?: string;
  /** Gives the offsets once the elements have their size. */
  findPlace?(canvas: QCanvas, elements: readonly SceneElement[]): Pick<PlaceOptions, 'offsetX' | 'offsetY'>;
  /** What has room in the work area lies within it, wherever the place is. */
  staysInside?: boolean;
  needRecord?: boolean;
}

export interface LoadOptions extends PlaceOptions {
  beforePlace?(found: { lossFonts?: unknown }): Promise<void>;
  displayJSON?: ElementRecord;
  resourceOrigin?: string;
  ignoreUpdateZOrder?: boolean;
}

/** What has been read from a file: the name of its loader, and what that one takes. */
export interface EditorResource {
  name: string;
  data: any;
}

/** Brings what was read from files onto the canvas: pictures, drawings, templates. */
export class ResourceLoadingMixin {
  /** Elements come in their true size, unless the options name another one; several become a group. One step. */
  async loadResToViewport(
    this: QCanvas,
    loaderName: string,
    resource: unknown,
    options: LoadOptions = {},
  ): Promise<ElementRecord[]> {
    this.finishCurMode();
    const { result, lossFonts } = await loadResource(loaderName, this.asShownHere(resource));
    const elements = takeParts(result);
    if (!elements.length) {
      this.clearSelected();
      return [];
    }
    await options.beforePlace?.({ lossFonts });
    const tag = this.addLoaded(elements, resource, options);
    this.executeSelect(elements, [tag]);
    this.recordOperationLog(elements, { needRecord: options.needRecord ?? true });
    return this.recordsOf(elements);
  }

  /** Each with options of its own. Nothing is selected and no step is made. */
  async loadMultiResToViewport(
    this: QCanvas,
    list: { sourceData: unknown; options?: LoadOptions }[],
  ): Promise<SceneElement[][]> {
    this.finishCurMode();
    const loaded: { elements: SceneElement[]; data: unknown; options: LoadOptions }[] = [];
    for (const { sourceData, options = {} } of list) {
      const { name, data } = sourceData as EditorResource;
      const { result, lossFonts } = await loadResource(name, this.asShownHere(data));
      const elements = takeParts(result);
      await options.beforePlace?.({ lossFonts });
      loaded.push({ elements, data, options });
    }
    // None before all are there: the user goes on meanwhile, and an undo of that would take the first ones away.
    for (const { elements, data, options } of loaded) if (elements.length) this.addLoaded(elements, data, options);
    return loaded.map(({ elements }) => elements);
  }

  /** Takes elements away and brings others, in one step. */
  async replaceDisplayWithNewRes(
    this: QCanvas,
    { originIds, resArr }: { originIds: string[]; resArr: { sourceData: unknown; options?: LoadOptions }[] },
  ): Promise<ElementRecord[][]> {
    const loaded = await this.loadMultiResToViewport(resArr);
    if (originIds.length) this.removeElements(originIds);
    const elements = loaded.flat();
    this.executeSelect(
      elements,
      elements.map(({ groupTag }) => groupTag),
    );
    if (elements.length || originIds.length) this.recordOperationLog(elements);
    return loaded.map(list => this.recordsOf(list));
  }

  /** Loaders may have to know whether widths and colours count, or only lines. */
  asShownHere(this: QCanvas, resource: unknown): object {
    return { ...(resource as object), viewType: this.configManager.displayConfig.viewType };
  }

  /** Puts new elements in front of all others, sizes and places them, and tells of them. Answers their group's tag. */
  addLoaded(this: QCanvas, elements: SceneElement[], resource: unknown, options: LoadOptions): string {
    const { displayJSON, resourceOrigin } = options;
    // As for other new elements.
    this.transformer.endDrag();
    // The user may have opened contours meanwhile. A redo would take these elements for some of them.
    if (this.subEditMode === SUB_EDIT_MODE.COMPOUND_PATH_EDIT) this.finishCurMode();
    const top = this.curMaxZOrder();
    // One id can belong to one element only.
    const { id, ...shared } = displayJSON ?? {};
    elements.forEach((element, index) => {
      if (displayJSON) element.parseJSON(index || !id ? shared : { id, ...shared });
      if (resourceOrigin) element.resourceOrigin = resourceOrigin;
      element.zOrder = index;
      this.addToDisplayLayer(element, { autoSelected: false, ignoreUpdateZOrder: true, ignoreAfterHook: true });
    });
    const tag = this.createGroupByZOrder(elements, top);
    if (!options.ignoreUpdateZOrder) this.renumber(this.getInteractiveElements().sort(ascending));
    const { width, height, scale } = (resource ?? {}) as Partial<Size> & { scale?: number };
    // With a scale of its own, a drawing is as large as it has to be: its box, measured otherwise, could only spoil that.
    const isSized = scale !== undefined || options.width !== undefined || options.height !== undefined;
    const size = isSized ? {} : { width, height };
    this.placeDisplay({ ...options, ...size, query: elements, needRecord: false });
    this.afterAddToDisplayLayer(elements);
    return tag;
  }

  /** Sizes and moves elements as one. Sizes keep the proportions; places count from the usable part of the work area. */
  placeDisplay(this: QCanvas, options: PlaceOptions = {}): void {
    const elements = this.getViewportDisplayObjects(options.query ?? 'selected');
    if (!elements.length) return;
    this.sizeDisplay(elements, options);
    const { offsetX, offsetY } = options.findPlace?.(this, elements) ?? options;
    if (offsetX !== undefined || offsetY !== undefined)
      moveUnit(this.viewport, elements, this.findCorner(elements, { ...options, offsetX, offsetY }));
    if (elements.some(element => this.selected.includes(element))) this.transformer.updateGroupBounds();
    if (options.needRecord ?? true) this.reportCommit({ type: 'matrix', displays: elements });
    this.reportSelection();
  }

  sizeDisplay(this: QCanvas, elements: SceneElement[], options: PlaceOptions): void {
    const before = this.getDisplaysBounds(elements);
    const { width, height } = findSize(before, contentOf(this), options);
    if (Math.abs(width - before.width) <= 1e-6 && Math.abs(height - before.height) <= 1e-6) return;
    sizeUnit(this.viewport, elements, { ...(width >= height ? { width } : { height }), lockAspectRatio: true });
    for (const element of elements) {
      element.transformUpdate?.();
      element.transformCommit?.('scale');
    }
  }

  /** Where the top-left corner of the elements' box goes. */
  findCorner(this: QCanvas, elements: readonly SceneElement[], options: PlaceOptions): PointLike {
    const { offsetX, offsetY, alignMode = 'leftTop', fitToViewPort, staysInside } = options;
    const { x, y, width, height } = this.getDisplaysBounds(elements);
    const { left, top } = this.viewport.worldPadding;
    const content = contentOf(this);
    const point = {
      x: findOffset(offsetX, content.width, width, x - left) + left,
      y: findOffset(offsetY, content.height, height, y - top) + top,
    };
    // Words name a place for the box itself; only numbers can be where its centre or another corner goes.
    const aligned = placeBoxAtPoint({ width, height, alignMode, point });
    const corner = {
      x: typeof offsetX === 'string' ? point.x : aligned.x,
      y: typeof offsetY === 'string' ? point.y : aligned.y,
    };
    const hasRoom = width <= content.width && height <= content.height;
    if (!fitToViewPort && !(staysInside && hasRoom)) return corner;
    return {
      x: left + clamp(corner.x - left, 0, Math.max(content.width - width, 0)),
      y: top + clamp(corner.y - top, 0, Math.max(content.height - height, 0)),
    };
  }

  /** The first canvas of a template, as one group. One step. */
  importCanvasJSONAsTemplate(
    this: QCanvas,
    { canvasData, placeOption = {} }: { canvasData: ElementRecord; placeOption?: PlaceOptions },
  ): unknown {
    this.finishCurMode();
    // The groups and layers that hide something stay behind.
    const records = (canvasData.displays as ElementRecord[] | undefined)?.map(record =>
      record.visible === false ? { ...record, visibleState: false } : record,
    );
    let added: ElementRecord[];
    this.composing++;
    try {
      added = this.importDisplayJSON(records, {
        createNewID: true,
        autoSelected: false,
        needRecord: false,
      });
    } finally {
      this.composing--;
    }
    const elements = this.getViewportDisplayObjects(added.map(({ id }) => id!));
    if (!elements.length) return added;
    if (elements.length > 1) this.createGroup(elements, { needRecord: false, autoSelect: false });
    this.placeDisplay({ ...placeOption, query: elements, needRecord: false });
    this.executeSelect(elements, [elements[0].groupTag]);
    this.recordOperationLog(elements);
    return this.recordsOf(elements);
  }

  addTextToViewport(this: QCanvas, place: PlaceOptions, text: ElementRecord): void {
    this.finishCurMode();
    const element = new TextElement(text) as SceneElement;
    this.addToDisplayLayer(element, { ignoreAfterHook: true });
    this.placeDisplay({ ...place, query: [element], needRecord: false });
    this.afterAddToDisplayLayer(element);
    this.recordOperationLog([element]);
  }
}

/** The elements of a tree, free of it, each where it was. */
function takeParts(root: SceneNode): SceneElement[] {
  const parts = interactiveParts(root).filter(element => element.isVaild?.() !== false);
  if (parts[0] === root) return parts;
  const places = parts.map(part => getMatrixWithin(part));
  for (const part of [...parts].reverse()) part.removeFromParent();
  parts.forEach((part, index) => part.setFromMatrix(places[index]));
  root.destroy({ children: true });
  return parts;
}

/** The usable part of the work area. */
const contentOf = ({ viewport }: QCanvas): Size => ({
  width: viewport.worldContentWidth,
  height: viewport.worldContentHeight,
});

function findSize(current: Size, content: Size, options: PlaceOptions): Size {
  const { fitSize, fitToViewPort = false, fitViewportRatio = 1 } = options;
  let { width, height } = options;
  if (fitSize)
    ({ width, height } = fitSizeTo({ width: width ?? current.width, height: height ?? current.height }, fitSize));
  const size = fitSizeTo(current, { width, height });
  if (!fitToViewPort) return size;
  const limit = { width: content.width * fitViewportRatio, height: content.height * fitViewportRatio };
  return size.width > limit.width || size.height > limit.height ? fitSizeTo(size, limit) : size;
}

function findOffset(offset: number | string | undefined, outer: number, inner: number, present: number): number {
  if (typeof offset === 'number') return offset;
  return offset === undefined ? present : alignOffset(offset, outer, inner);
}
