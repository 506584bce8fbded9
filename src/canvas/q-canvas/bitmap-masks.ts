import { nanoid } from 'nanoid';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { DISPLAY_VIEW_TYPE, GESTURE_EVENT, OPERATION_TYPE } from '../enums';
import { isGrouped } from '../grouping';
import type { BitmapElement } from '../model/bitmap';
import { getMatrixWithin } from '../model/element-transform';
import { clearMask, getMaskObject, setMaskElement } from '../model/masks';
import { setMatrixWithin } from './element-placement';
import { MASK_EDITING_CONFIG } from './mask-editing-config';
import type { QCanvas } from './q-canvas';

export type Bitmap = SceneElement & BitmapElement;

export const isBitmap = (element: SceneElement): element is Bitmap => element.type === DISPLAY_TYPE.BITMAP;

/** A vector element can cut out a bitmap. It then belongs to the bitmap; both can be moved against each other. */
export class BitmapMaskMixin {
  // ---- what the selection allows

  /** The kind of edit that runs, else "can-build", "can-modify" or "". */
  getBitmapMaskState(this: QCanvas): string {
    if (this.bitmapMaskEditing) return this.bitmapMaskEditing.type;
    if (this.canBuildBitmapMask()) return 'can-build';
    return this.canModifyBitmapMask() ? 'can-modify' : '';
  }

  canBuildBitmapMask(this: QCanvas): boolean {
    const { selected } = this;
    const [bitmap] = selected.filter(isBitmap);
    return selected.length === 2 && selected.filter(isBitmap).length === 1 && !getMaskObject(bitmap);
  }

  canModifyBitmapMask(this: QCanvas): boolean {
    const [only, ...others] = this.selected;
    return !!only && !others.length && isBitmap(only) && !!getMaskObject(only);
  }

  // ---- building and releasing

  /** The vector becomes the bitmap's mask, where it lies now. */
  buildMask(this: QCanvas, vector: SceneElement, bitmap: SceneElement): SceneElement {
    const place = getMatrixWithin(vector, this.viewport).prepend(getMatrixWithin(bitmap, this.viewport).invert());
    clearMask(bitmap);
    vector.removeFromParent();
    vector.parseJSON({ groupTag: '', visible: true, viewType: DISPLAY_VIEW_TYPE.LASER });
    vector.interactive = false;
    vector.setFromMatrix(place);
    bitmap.addChild(vector);
    vector.transformCommit?.('scale');
    setMaskElement(bitmap, vector);
    (bitmap as Bitmap).updateMaskedCache();
    return bitmap;
  }

  /** A copied picture of an older file has a mask with the id of the original's. */
  renewTakenId(this: QCanvas, mask: SceneElement): void {
    if (!this.getInteractiveElements().some(({ id }) => id === mask.id)) return;
    mask.sourceId = mask.id;
    mask.id = nanoid();
  }

  /** The mask becomes an element of its own again, where it is seen. Answers the bitmap and the vector. */
  releaseMask(this: QCanvas, bitmap: SceneElement, needRecord = false): SceneElement[] {
    const mask = getMaskObject(bitmap) as SceneElement | null;
    if (!mask) return [];
    this.renewTakenId(mask);
    const place = getMatrixWithin(mask, this.viewport);
    clearMask(bitmap);
    mask.removeFromParent();
    (bitmap as Bitmap).updateMaskedCache();
    mask.interactive = true;
    const groupTag = isGrouped(bitmap) ? bitmap.groupTag : '';
    mask.parseJSON({ viewType: this.configManager.displayConfig.viewType, groupTag });
    this.addToDisplayLayer(mask, { autoSelected: false, ignoreUpdateZOrder: true, ignoreAfterHook: true });
    setMatrixWithin(mask, this.viewport, place);
    measureAnew(mask);
    mask.zOrder = bitmap.zOrder + 0.5;
    this.renumber(this.getInteractiveElements().sort((one, other) => one.zOrder - other.zOrder));
    this.refreshDisplaysAttr([mask]);
    this.afterAddToDisplayLayer(mask);
    this.tellMaskChanged([bitmap]);
    if (needRecord) this.recordOperationLog([bitmap, mask], { type: OPERATION_TYPE.UPDATE });
    return [bitmap, mask];
  }

  tellMaskChanged(this: QCanvas, elements: SceneElement[]): void {
    const selectedJSON = this.recordsOf(elements);
    this.reportChange('mask', { selectedJSON });
    this.emitTransformerCommit({ selectedJSON });
  }

  // ---- what the menus call

  selectedBuildAndStartEditMaskAction(this: QCanvas): void {
    const { selected } = this;
    const bitmap = selected.find(isBitmap);
    const vector = selected.find(element => !isBitmap(element));
    if (!this.canBuildBitmapMask() || !bitmap || !vector) {
      console.warn('not valid input objs');
      return;
    }
    const vectorRecord = this.snapshotOf(vector);
    this.clearSelected();
    this.removeElements([vector]);
    const mask = this.buildElement(vectorRecord);
    if (!mask) return;
    this.tempLayer.addChild(mask);
    setMatrixWithin(mask, this.viewport, vectorRecord.matrixByViewport);
    this.buildMask(mask, bitmap);
    this.recordOperationLog([bitmap], { type: OPERATION_TYPE.UPDATE });
    this.startMaskEditMode(bitmap, mask, 'create');
  }

  selectedStartEditMaskAction(this: QCanvas): void {
    const [bitmap] = this.selected;
    const mask = bitmap && (getMaskObject(bitmap) as SceneElement | null);
    if (mask) this.startMaskEditMode(bitmap, mask, 'update');
  }

  selectedReleaseMaskAction(this: QCanvas): void {
    const [bitmap] = this.selected;
    if (!bitmap || !this.canModifyBitmapMask()) return;
    this.releaseMask(bitmap, true);
    this.clearSelected();
  }

  endEditMaskAction(this: QCanvas): void {
    this.endMaskEditMode({ autoSelected: true });
  }

  onSelectedDoubleClick(this: QCanvas, bitmap: SceneElement): void {
    const mask = getMaskObject(bitmap) as SceneElement | null;
    if (mask && MASK_EDITING_CONFIG.enabledDoubleClickInteraction) this.startMaskEditMode(bitmap, mask, 'update');
  }

  /** A double click beside picture and mask ends the edit. */
  initEventForMask(this: QCanvas): void {
    this.viewport.on(GESTURE_EVENT.DOUBLE_CLICK, () => {
      if (this.bitmapMaskEditing && MASK_EDITING_CONFIG.enabledDoubleClickInteraction) this.endEditMaskAction();
    });
  }
}

/** The size of a text and the corners of a rectangle were measured within the picture. */
export function measureAnew(element: SceneElement): void {
  if ('isFitRadius' in element) element.isFitRadius = false;
  element.transformUpdate?.();
  element.transformCommit?.('scale');
}
