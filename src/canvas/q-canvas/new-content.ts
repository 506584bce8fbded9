import type { RectangleLike } from '@/geometry/rectangle';
import { getAlignOffset, getFitSize, type Size } from '@/geometry/sizes';
import { rotateAboutPointMatrix } from '@/geometry/transforms';
import { transformRect } from '@/geometry/points-and-rects';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { DISPLAY_VIEW_TYPE } from '../enums';
import type { BitmapElement } from '../model/bitmap';
import { loadPicture } from '../model/bitmap/image-loading';
import { getMatrixWithin, isMirrored } from '../model/element-transform';
import { pickInheritableAttributes } from '../model/inherited-attributes';
import { getMaskObject } from '../model/masks';
import { handOnNotes, type NotedPath, rememberNotes } from '../model/outline-notes';
import { calculateGroupOrientedBounds } from '../tools/transformer/measure';
import { idsOf } from './display-layer';
import { pathWithin, setMatrixWithin } from './element-placement';
import type { QCanvas } from './q-canvas';
import { mirrorUnit, moveUnit, rotateUnit, sizeUnit } from './unit-geometry';

export interface FitOptions {
  fitType?: string;
  align?: string;
}

export interface ReplaceOptions {
  /** What `getBatchDisplayAttr` answered for the element. */
  originAttr: ElementRecord;
  type: 'BITMAP' | 'TEXT' | 'VECTOR' | (string & {});
  sourceData?: ElementRecord;
  attr?: FitOptions;
  /** A vector drawing takes over the id. */
  isSvgSameId?: boolean;
}

export interface DynamicEntry extends Omit<ReplaceOptions, 'originAttr' | 'isSvgSameId'> {
  id: string;
  originAttr?: ElementRecord;
}

/** Its holes are a drawing's own, and so are its colours, unless it is what a canvas has written of mere lines. */
function pickBesideDrawing(record: ElementRecord, drawing: unknown): ElementRecord {
  const hasOnlyLines = (drawing as Partial<Element>).querySelector?.(`[data-view-type=${DISPLAY_VIEW_TYPE.LASER}]`);
  const { fill, stroke, ...own } = pickInheritableAttributes(record);
  return hasOnlyLines ? { ...own, fill, stroke } : own;
}

/** Lines are drawn as wide as they are in the size that the drawing gets. */
function scaleInBox(sourceSize: Size, targetSize: Size, { fitType = 'fit' }: FitOptions): number {
  const longer = sourceSize.width > sourceSize.height ? 'width' : 'height';
  return getFitSize({ sourceSize, targetSize, fitType })[longer] / sourceSize[longer];
}

/** Puts new texts, pictures and drawings where others were. */
export class NewContentMixin {
  /** The element's record with the box that it has when it isn't turned. */
  getBatchDisplayAttr(
    this: QCanvas,
    id: string,
  ): (ElementRecord & { groupBounds: RectangleLike; orientBound: RectangleLike }) | null {
    const element = this.getElementById(id);
    if (!element) return null;
    const { viewport } = this;
    const record = element.toJSON(viewport);
    const angle = record.angle ?? 0;
    const { center, innerBounds } = calculateGroupOrientedBounds([element], (angle * Math.PI) / 180);
    const { width, height } = innerBounds;
    const upright = element.mask
      ? // The whole picture counts, not only what its mask leaves to see.
        transformRect(element.getLocalBounds(), rotateAboutPointMatrix(center, -angle).append(element.worldTransform))
      : { x: center.x - width / 2, y: center.y - height / 2, width, height };
    const from = viewport.toLocal(upright);
    const to = viewport.toLocal({ x: upright.x + upright.width, y: upright.y + upright.height });
    const middle = viewport.toLocal(center);
    const groupBounds = {
      x: from.x,
      y: from.y,
      width: to.x - from.x,
      height: to.y - from.y,
      center: { x: middle.x, y: middle.y },
    };
    const orientBound = element.getBounds();
    return { ...record, groupBounds, orientBound };
  }

  async updateDynamicDisplay(
    this: QCanvas,
    entries: readonly DynamicEntry[],
    { isNeedRefreshZOrder = true, isNeedRecord = false } = {},
  ): Promise<Record<string, string[]>[]> {
    if (!Array.isArray(entries)) throw new Error('dynamicDisplays is not array');
    const lists = await Promise.all(
      (entries as DynamicEntry[]).map(async ({ id, ...entry }) => {
        const originAttr = entry.originAttr ?? this.getBatchDisplayAttr(id);
        const found = this.getViewportDisplayObjects([id]);
        if (!originAttr || !found.length) return { id, elements: [] };
        const elements = entry.type === 'VECTOR' ? found : found.slice(0, 1);
        const options = { ...entry, originAttr, isSvgSameId: !!entry.originAttr };
        return { id, elements: await this.replaceDisplay(elements, options) };
      }),
    );
    if (isNeedRefreshZOrder) this.refreshDisplayListZOrder();
    const changed = lists.flatMap(({ elements }) => elements);
    if (changed.length) this.recordOperationLog(changed, { needRecord: isNeedRecord });
    return lists.map(({ id, elements }) => ({ [id]: idsOf(elements) }));
  }

  async replaceDisplay(
    this: QCanvas,
    elements: readonly SceneElement[],
    { originAttr, type, sourceData, attr = {}, isSvgSameId = true }: ReplaceOptions,
  ): Promise<SceneElement[]> {
    if (!sourceData) return [];
    let result: SceneElement[] = [];
    if (type === 'BITMAP') result = await this.replacePicture([...elements], originAttr, sourceData, attr);
    else if (type === 'TEXT') result = this.replaceText([...elements], originAttr, sourceData, attr);
    else if (type === 'VECTOR') {
      const id = isSvgSameId ? originAttr.id : undefined;
      result = await this.replaceDrawing(elements, originAttr, sourceData, attr, id);
    }
    if (originAttr.zOrder !== undefined) for (const element of result) element.zOrder = originAttr.zOrder;
    this.transformer.updateGroupBounds();
    return result;
  }

  /** `id`: what the new drawing is called; without one, its elements get ids of their own. */
  async replaceDrawing(
    this: QCanvas,
    elements: readonly SceneElement[],
    originAttr: ElementRecord,
    { svg: source, imgSize, isAsSeen }: ElementRecord,
    attr: FitOptions,
    id?: string,
  ): Promise<SceneElement[]> {
    const { groupBounds: box } = originAttr;
    const own = pickBesideDrawing(originAttr, source);
    const noted = this.notesOfTemplate(originAttr);
    const drawing = { source, scale: scaleInBox(imgSize, box, attr) };
    const result = await this.loadInPlaceOf(elements, drawing, id ? { ...own, id } : own);
    if (!result.length) return [];
    moveUnit(this.viewport, result, { x: box.x, y: box.y });
    this.adjustDisplay(result, { sourceSize: imgSize, targetSize: box, ...attr });
    this.turnAs(originAttr, result, isAsSeen);
    const notes = noted.outlines
      ? handOnNotes(
          noted,
          result.map(element => pathWithin(element, this.viewport)),
        )
      : [];
    for (const [index, customData] of notes.entries()) Object.assign(result[index], { customData });
    return result;
  }

  /** On the wizard's canvas, the drawing of another row may be there, which lacks outlines that the template has. */
  notesOfTemplate(this: QCanvas, originAttr: ElementRecord): NotedPath {
    return rememberNotes(originAttr.customData, () => {
      const template = this.buildElement(originAttr)!;
      this.tempLayer.addChild(template);
      const path = pathWithin(template, this.viewport);
      template.destroy();
      return path;
    });
  }

  /** The old elements go first, since the drawing may take over their id. They come back when it can't be read. */
  async loadInPlaceOf(
    this: QCanvas,
    elements: readonly SceneElement[],
    drawing: { source: unknown; scale: number },
    displayJSON: ElementRecord,
  ): Promise<SceneElement[]> {
    const records = this.recordsOf(elements, { texture: true });
    if (elements.length) this.removeElements(idsOf(elements));
    let loaded: ElementRecord[] | undefined;
    this.composing++;
    try {
      loaded = await this.loadResToViewport('svg', drawing, {
        displayJSON,
        needRecord: false,
        ignoreUpdateZOrder: true,
      });
    } finally {
      this.composing--;
      if (!loaded?.length)
        this.addDisplayToContainerByJSON(records, { createNewGroupTag: false, ignoreUpdateZOrder: true });
    }
    return loaded.length ? this.getViewportDisplayObjects(loaded.map(record => record.id!)) : [];
  }

  /** The old picture stays until the new one has arrived. */
  async replacePicture(
    this: QCanvas,
    elements: SceneElement[],
    originAttr: ElementRecord,
    { base64, imgSize }: ElementRecord,
    attr: FitOptions,
  ): Promise<SceneElement[]> {
    const { naturalWidth, naturalHeight } = await loadPicture(base64);
    const sourceSize = imgSize ?? { width: naturalWidth, height: naturalHeight };
    const { groupBounds: box } = originAttr;
    const mask = elements[0] && getMaskObject(elements[0]);
    const maskRecord = mask?.toJSON(elements[0], { texture: true });
    const maskPlace = mask && getMatrixWithin(mask, this.viewport);
    this.removeElements(idsOf(elements));
    // No step and no part of one: history must not see the picture before it is in its place.
    const [added] = this.addDisplayToContainerByJSON(
      [
        {
          ...pickInheritableAttributes(originAttr, 'picture'),
          id: originAttr.id,
          type: DISPLAY_TYPE.BITMAP,
          base64,
          x: box.x,
          y: box.y,
          originWidth: sourceSize.width,
          originHeight: sourceSize.height,
        },
      ],
      { createNewGroupTag: false, ignoreUpdateZOrder: true },
    );
    const bitmap = added as (BitmapElement & SceneElement) | undefined;
    if (!bitmap) return [];
    await bitmap.ready;
    this.adjustDisplay([bitmap], { sourceSize, targetSize: box, ...attr });
    this.turnAs(originAttr, [bitmap]);
    if (maskRecord && maskPlace) {
      // The mask stays where it is, whatever the size of the new picture.
      bitmap.importMaskJSON(maskRecord);
      setMatrixWithin(getMaskObject(bitmap)!, this.viewport, maskPlace);
      bitmap.updateMaskedCache();
    }
    this.emitTransformerCommit();
    return [bitmap];
  }

  /** Upright elements lie as the one whose place they have taken: what is seen through glass is mirrored. */
  turnAs(this: QCanvas, originAttr: ElementRecord, elements: SceneElement[], isMirroredAlready = false): void {
    const { x, y, width, height, center } = originAttr.groupBounds;
    // Behind a mask a picture has its middle elsewhere than what is seen of it.
    const middle = this.viewport.toGlobal({ x: x + width / 2, y: y + height / 2 });
    if (isMirrored(originAttr) && !isMirroredAlready) mirrorUnit(elements, middle);
    rotateUnit(elements, originAttr.angle ?? 0, this.viewport.toGlobal(center));
  }

  replaceText(
    this: QCanvas,
    elements: SceneElement[],
    { groupBounds: box, angle = 0 }: ElementRecord,
    { imgSize: _imgSize, ...attributes }: ElementRecord,
    { fitType }: FitOptions,
  ): SceneElement[] {
    const growsAlone = fitType === 'autoWidth';
    const center = this.viewport.toGlobal(box.center);
    rotateUnit(elements, -angle, center);
    this.updateDisplayObjectsAttributes(growsAlone ? { ...attributes, textsFixupAnchor: elements } : attributes, {
      displayObjectsQuery: elements,
      needRecordOperationLog: false,
    });
    if (!growsAlone) {
      moveUnit(this.viewport, elements, { x: box.x, y: box.y });
      const { width, height } = this.getDisplaysBounds(elements);
      this.adjustDisplay(elements, { sourceSize: { width, height }, targetSize: box, fitType, align: 'center' });
    }
    rotateUnit(elements, angle, center);
    return elements;
  }

  /** Fits elements, as one, into a box whose top-left corner is theirs. */
  adjustDisplay(
    this: QCanvas,
    elements: SceneElement[],
    { sourceSize, targetSize, fitType = 'fit', align = 'center' }: { sourceSize: Size; targetSize: Size } & FitOptions,
  ): void {
    const fitted = getFitSize({ sourceSize, targetSize, fitType });
    sizeUnit(this.viewport, elements, { ...fitted, lockAspectRatio: false });
    for (const element of elements) {
      element.transformUpdate?.();
      element.transformCommit?.('scale');
    }
    const { offsetX, offsetY } = getAlignOffset({ sourceSize: fitted, targetSize, align });
    const { x, y } = this.getDisplaysBounds(elements);
    moveUnit(this.viewport, elements, { x: x - offsetX, y: y - offsetY });
  }
}
