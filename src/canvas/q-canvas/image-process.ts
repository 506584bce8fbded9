import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { pictureOf } from '../formats/element-picture';
import type { BitmapElement } from '../model/bitmap';
import { loadPicture } from '../model/bitmap/image-loading';
import { encodePicture, separateInks } from '../model/bitmap/picture-tasks';
import { DEFAULT_PROCESS_ATTRIBUTES } from '../model/bitmap/process-attributes';
import { deepCopy } from '../model/deep-copy';
import { untilReady } from '../model/element-utilities';
import { pickInheritableAttributes } from '../model/inherited-attributes';
import { imageToSurface } from '../model/surface';
import { ColorUtil } from '../model/svg-import';
import { layInks, storeInks } from './own-inks';
import { cutOut, findContent, lieTogether } from './picture-content';
import type { QCanvas } from './q-canvas';

/** The pixels of an element as it is seen, and where on the canvas they lie, in millimetres. */
export interface EditablePicture {
  id: string;
  surface: HTMLCanvasElement;
  place: RectangleLike;
}

export interface TracedColour {
  path: string;
  /** Pixels of the picture in one unit of the path: a copy of a large one was traced. */
  unit: PointLike;
  /** Any CSS colour; without one, the traced element's layer counts. */
  color?: string;
}

/** What the image tools take from the canvas, and how their results come back. Each result is one step. */
export class ImageProcessMixin {
  /**
   * Turn, mask, adjustments and effects are in the pixels; fill and line stay with the element, which will have them
   * again. Nothing when the first of the elements is no picture.
   */
  async takePicture(this: QCanvas, id?: string): Promise<EditablePicture | undefined> {
    const [element] = id === undefined ? this.selected : this.getViewportDisplayObjects([id]);
    if (element?.type !== DISPLAY_TYPE.BITMAP) return undefined;
    await untilReady([element]);
    if (element.destroyed) return undefined;
    const place = this.getDisplaysBounds([element]);
    const surface = await pictureOf(this, [element], { region: place, resolution: 'original', onlyPixels: true });
    return { id: element.id, surface, place };
  }

  /** The pixels of a bitmap as they were loaded, whatever has been done to them since. */
  async takeLoadedPicture(this: QCanvas, id?: string): Promise<EditablePicture | undefined> {
    const [element] = id === undefined ? this.selected : this.getViewportDisplayObjects([id]);
    if (element?.type !== DISPLAY_TYPE.BITMAP) return undefined;
    const bitmap = element as SceneElement & BitmapElement;
    // After an undo, the former one may still be on its way.
    await bitmap.ready;
    const image = await loadPicture(bitmap.originBase64);
    return { id: element.id, surface: imageToSurface(image), place: this.getDisplaysBounds([element]) };
  }

  /** Puts changed pixels in the place of a bitmap, without empty borders. An empty picture changes nothing. */
  async saveImageProcess(this: QCanvas, picture: EditablePicture): Promise<ElementRecord | undefined> {
    const { id, surface, place } = picture;
    const [former] = this.getViewportDisplayObjects([id]);
    let content = findContent(surface);
    if (!former || !content) return undefined;
    const inks = await layInks(this, former, picture);
    if (inks.length) content = findContent(lieTogether([surface, ...inks.map(ink => ink.surface)]))!;
    const base64 = await encodePicture(cutOut(surface, content));
    const extraChannels = inks.length ? await storeInks(inks, content) : undefined;
    if (former.destroyed) return undefined;
    const scale = { x: place.width / surface.width, y: place.height / surface.height };
    const next = this.buildElement({
      ...pickInheritableAttributes(former),
      id,
      type: DISPLAY_TYPE.BITMAP,
      base64,
      scale,
      extraChannels,
      originWidth: content.width,
      originHeight: content.height,
      x: place.x + content.x * scale.x,
      y: place.y + content.y * scale.y,
    }) as (SceneElement & BitmapElement) | null;
    if (!next) return undefined;
    await next.ready;
    // Deleted or undone meanwhile, it must not come back.
    if (former.destroyed) {
      next.destroy();
      return undefined;
    }
    // The same element to everybody: its processing settings hang on its id.
    this.removeDisplay(former);
    this.addToDisplayLayer(next, { autoSelected: false, ignoreUpdateZOrder: true, ignoreAfterHook: true });
    this.executeSelect([next]);
    this.tellNewPixels([next]);
    this.recordOperationLog([next], { effectData: { texture: true } });
    return this.recordOf(next);
  }

  tellNewPixels(this: QCanvas, elements: SceneElement[]): void {
    const selectedJSON = this.recordsOf(elements, { texture: true });
    this.reportChange('texture', { selectedJSON });
    this.emitTransformerCommit({ selectedJSON });
  }

  /** Brings a trace onto the canvas, over its picture, as one group. */
  saveImageTracing(
    this: QCanvas,
    traces: readonly TracedColour[],
    { id, surface, place }: EditablePicture,
  ): ElementRecord[] {
    const [traced] = this.getViewportDisplayObjects([id]);
    const matrixFor = (unit: PointLike) => ({
      a: (place.width / surface.width) * unit.x,
      b: 0,
      c: 0,
      d: (place.height / surface.height) * unit.y,
      tx: place.x,
      ty: place.y,
    });
    const records = traces
      .filter(({ path }) => path && path !== 'M0,0')
      .map(({ path, unit, color }) => {
        const originColor = color === undefined ? undefined : ColorUtil.convertToLayerColorHex(color);
        const layer = originColor === undefined ? traced?.layerTag : ColorUtil.converToLayerColor(originColor);
        return {
          type: DISPLAY_TYPE.PATH,
          dPath: path,
          matrixByViewport: matrixFor(unit),
          isFill: false,
          originColor,
          fillRule: 'evenodd',
          ...(layer && { layerTag: layer, layerColor: layer }),
          stroke: { visible: true, color: ColorUtil.colorStrToNum(originColor ?? layer ?? '#000000') },
        };
      });
    return this.importAsGroup(records);
  }

  /** Makes four pictures of a bitmap, one for each ink, in its place. */
  async separateQSprite(
    this: QCanvas,
    id: string,
    mode: string,
    { colors, names }: { colors: string[]; names: string[] },
    { signal, ...options }: { hasHalftone?: boolean; radius?: number; signal?: AbortSignal } = {},
  ): Promise<ElementRecord[]> {
    const [source] = this.getViewportDisplayObjects([id]);
    if (source?.type !== DISPLAY_TYPE.BITMAP || mode !== 'cmyk') return [];
    const { originBase64 } = source as BitmapElement;
    const pictures = await separateInks(originBase64, options);
    if (source.destroyed || signal?.aborted) return [];
    const { id: _id, groupTag: _tag, ...base } = this.snapshotOf(source);
    const records = pictures.map((base64, i) => ({
      ...base,
      base64,
      ...deepCopy(DEFAULT_PROCESS_ATTRIBUTES),
      sourceId: id,
      layerTag: colors[i],
      layerColor: colors[i],
      name: names[i],
      // What an image tool remembers of the whole picture is none of a plate.
      modifyData: {},
    }));
    return this.importAsGroup(records, [id]);
  }

  /** Adds elements as one group, in the place of others when some are given. One step. */
  importAsGroup(this: QCanvas, records: readonly ElementRecord[], replaced: string[] = []): ElementRecord[] {
    if (!records.length) return [];
    const before = {
      prevSelectedIDs: [...this.transformer.selectedIDs],
      prevSelectedGroupTags: [...this.selectedGroupTags],
    };
    this.composing++;
    let elements: SceneElement[];
    try {
      const ids = this.importDisplayJSON(records, {
        createNewID: true,
        autoSelected: false,
        needRecord: false,
        returnType: 'id',
      }) as string[];
      elements = this.getViewportDisplayObjects(ids);
      if (elements.length > 1) this.createGroup(elements, { needRecord: false, autoSelect: false });
      if (replaced.length) this.removeElements(replaced);
    } finally {
      this.composing--;
    }
    if (!elements.length) return [];
    const tags = [elements[0].groupTag];
    this.executeSelect(elements, tags);
    this.recordOperationLogWithProps(elements, {
      ...before,
      nextSelectedIDs: elements.map(element => element.id),
      nextSelectedGroupTags: [...this.selectedGroupTags],
    });
    return this.recordsOf(elements);
  }
}
