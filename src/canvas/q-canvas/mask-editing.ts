import type { ElementRecord, SceneElement } from '../contracts';
import { EDIT_MODE, OPERATION_TYPE } from '../enums';
import { getMatrixWithin } from '../model/element-transform';
import { clearMask } from '../model/masks';
import { type Bitmap, measureAnew } from './bitmap-masks';
import { applyRecord, setMatrixWithin } from './element-placement';
import { MASK_EDITING_CONFIG } from './mask-editing-config';
import { MaskPreview, shapeOf } from './mask-preview';
import type { QCanvas } from './q-canvas';

/** A mask and its picture while the user moves them against each other. */
export interface BitmapMaskEditing {
  type: 'create' | 'update';
  bitmap: SceneElement;
  mask: SceneElement;
  /** Nothing else can be selected meanwhile. */
  selectionTargets: SceneElement[];
  /** The bitmap with its mask when the edit began. */
  before: ElementRecord;
  /** Where both lay then. */
  places: number[];
  /** Something else than their places has been changed. */
  isChanged: boolean;
  preview: MaskPreview;
}

/** While a mask and its picture are moved against each other. All of that is one step. */
export class MaskEditingMixin {
  startMaskEditMode(this: QCanvas, bitmap: SceneElement, mask: SceneElement, type: 'create' | 'update'): void {
    if (this.bitmapMaskEditing) this.endMaskEditMode();
    this.renewTakenId(mask);
    const before = this.snapshotOf(bitmap);
    this.clearSelected();
    this.updateEditMode(EDIT_MODE.BITMAP_MASK);
    const { displayLayer } = this.viewport;
    displayLayer.alpha = MASK_EDITING_CONFIG.displayLayerAlpha;
    displayLayer.interactiveChildren = false;

    const places = [bitmap, mask].map(element => getMatrixWithin(element, this.viewport));
    clearMask(bitmap);
    const preview = new MaskPreview(bitmap, mask, this.viewport);
    [bitmap, mask].forEach((element, index) => {
      element.removeFromParent();
      this.tempLayer.addChild(element);
      setMatrixWithin(element, this.viewport, places[index]);
      measureAnew(element);
      element.interactive = true;
      element.zOrder = index;
    });
    bitmap.alpha = MASK_EDITING_CONFIG.bitmapAlpha;
    preview.show(this.tempLayer);
    this.bitmapMaskEditing = {
      type,
      bitmap,
      mask,
      before,
      selectionTargets: [mask, bitmap],
      places: placesOf([bitmap, mask], this.viewport),
      isChanged: false,
      preview,
    };
    this.executeSelect([mask]);
  }

  /** The picture with its mask, as both lie now: while they are moved, neither is among the elements. */
  recordOfMaskEditing(this: QCanvas): ElementRecord | undefined {
    if (!this.bitmapMaskEditing) return undefined;
    const { bitmap, mask, before } = this.bitmapMaskEditing;
    const { zOrder } = before;
    return { ...this.recordOf(bitmap, { texture: true }), zOrder, mask: mask.toJSON(bitmap) };
  }

  /** Both belong together again. A mask that was moved off its picture becomes an element of its own. */
  endMaskEditMode(this: QCanvas, { autoSelected = false, isCancelled = false } = {}): void {
    const editing = this.bitmapMaskEditing;
    if (!editing) return;
    this.bitmapMaskEditing = null;
    const { bitmap, mask, before, places } = editing;
    const hasMoved = placesOf([bitmap, mask], this.viewport).some((value, i) => Math.abs(value - places[i]) > NOTHING);
    const hasStep = !isCancelled && (hasMoved || editing.isChanged);
    this.clearSelected();
    editing.preview.destroy();
    const place = getMatrixWithin(bitmap, this.viewport);
    this.buildMask(mask, bitmap);
    bitmap.alpha = 1;
    bitmap.removeFromParent();
    this.viewport.addToLayer(bitmap);
    setMatrixWithin(bitmap, this.viewport, place);
    bitmap.zOrder = before.zOrder ?? 0;
    this.refreshDisplayListZOrder();
    this.leaveMaskMode();
    const isOnPicture = (bitmap as Bitmap).isMaskOverlap;
    if (!isOnPicture && !isCancelled) this.releaseMask(bitmap, true);
    else {
      // The mask itself was a step already.
      if (hasStep) this.recordOperationLog([bitmap], { type: OPERATION_TYPE.UPDATE });
      this.tellMaskChanged([bitmap]);
    }
    if (autoSelected) this.executeSelect([bitmap]);
  }

  /** Takes back what was moved since the edit began. Answers whether there was one. */
  cancelMaskEditing(this: QCanvas): boolean {
    const editing = this.bitmapMaskEditing;
    if (!editing) return false;
    const { bitmap, before, type } = editing;
    this.endMaskEditMode({ isCancelled: true });
    applyRecord(bitmap, before, this.viewport);
    // That a mask was made is a step, which is taken back as well.
    return type === 'update';
  }

  leaveMaskMode(this: QCanvas): void {
    const { displayLayer } = this.viewport;
    displayLayer.alpha = 1;
    displayLayer.interactiveChildren = true;
    if (this.editMode === EDIT_MODE.BITMAP_MASK) this.updateEditMode(EDIT_MODE.SELECT);
  }
}

/** Millimetres. */
const NOTHING = 1e-6;

/** Place, turn and size of each element, as numbers to compare. */
function placesOf(elements: SceneElement[], viewport: QCanvas['viewport']): number[] {
  return elements.flatMap(element => {
    const { a, b, c, d, tx, ty } = getMatrixWithin(element, viewport);
    return [a, b, c, d, tx, ty, ...shapeOf(element)];
  });
}
