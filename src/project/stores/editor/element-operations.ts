/*
 * Changes the elements of the current canvas and derives things from them, such as outlines. The
 * canvas is fetched from the manager at each call, so the actions follow a switch of canvases and
 * mostly do nothing when there is none. Attribute changes go to the given ids or else to the
 * selection. New elements are passed to the device's data source together with what the clipboard
 * remembers of their origin. Unions, SVG export, simpler paths and coarse pictures come from their
 * own modules and are merged into the same set of actions.
 */
import { withMasks, type ElementRecord } from '@/canvas/model/record';
import { setGraphicsCurvesSetting as setCurves } from '@/geometry/curve-settings';
import { gtmUpdateSelectedAttributes } from '@/platform/analytics/editor-events';
import { logger } from '@/platform/logger';
import { SkiaJoinType } from '@/project/editor-constants';
import { GRAPHICS_CURVES_SETTING_MAP, type GRAPHICS_CURVES_QUALITY } from '@/protocol/canvas-defaults';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { QCanvasManager } from '../../canvases/registry';
import type { ContentRecord } from '../../clipboard/content-record';
import { neighbours } from '../../neighbours';
import { handleUpdateCanvasProcessParamsThrottle } from '../../project-mirror';
import { useDisplayStore } from '../display-store';
import { machineNow } from './copied-parameters';
import type { EditorState } from './state';
import { booleanActions } from './boolean-actions';
import { svgExport } from './svg-export';
import { coarsePictures } from './coarse-pictures';
import { simplerPaths } from './simpler-paths';

/**
 * The line end that extractContours sends along with a corner join. A join that isn't listed here
 * gives undefined.
 */
const CAPS: Record<string, string> = {
  [SkiaJoinType.Bevel]: 'square',
  [SkiaJoinType.Round]: 'round',
  [SkiaJoinType.Miter]: 'butt',
};

export interface OutlineOptions {
  offset?: number;
  joinType?: string;
  keepInner?: boolean;
  outlineGenerateType?: ('inner' | 'external')[];
  query?: string | string[];
}

/** Changes and products of the elements on the current canvas. */
export const elementActions = (state: EditorState) => {
  const canvas = () => QCanvasManager.canvas;
  // An empty list counts as none given and means the selection, not "no elements". Selected
  // records without an id are skipped.
  const targets = (ids?: string[]): string[] =>
    ids?.length ? ids : state.selected.value.data.flatMap(({ id }) => id ?? []);

  async function updateDisplayAttr(
    attributes: Record<string, any>,
    { needRecord = true }: { needRecord?: boolean } = {},
    ids?: string[],
  ): Promise<void> {
    const panel = useDisplayStore();
    // The panel gets the values whatever ids are given, so it shows them even when the change is
    // meant for elements outside the selection.
    for (const [key, value] of Object.entries(attributes)) panel.updateDisplayAttrValue({ key, value });
    canvas()?.updateSelectedAttributes(attributes, targets(ids), { needRecord });
    gtmUpdateSelectedAttributes(attributes);
  }

  // Changes the elements without a step in the history, and leaves the display panel and analytics
  // alone. Without attr nothing happens.
  function updateDisplayAttrNoRecord(change: {
    attr?: Record<string, any>;
    displayIds?: string[];
    action?: string;
  }): void {
    const { attr, displayIds, action } = change;
    if (attr)
      canvas()?.updateSelectedAttributes(attr, targets(displayIds), { needRecord: false, isApply: false, action });
  }

  /** Copies get the processing parameters of what they were copied from. */
  async function handleNewDisplayAdd({
    id,
    data,
    madeOf,
  }: {
    id: string;
    data: ElementRecord[];
    madeOf?: ReadonlyMap<string, string[]>;
  }): Promise<void> {
    // Without a data source there is nowhere to put parameters, and the elements stay as they were
    // added.
    const { dataSource } = neighbours.device;
    if (!dataSource) return;
    const { canvasId, processing, isFromElsewhere, isArriving } =
      QCanvasManager.clipboardData as Partial<ContentRecord>;
    // The clipboard record may lack any of these members. Without copied parameters, isOwnMachine
    // is false, because undefined never equals the text from machineNow(). Without a source
    // canvas, the target stands for it. Masks are listed along with their elements, so they are
    // handed over too.
    dataSource.setDisplays?.({
      copied: processing,
      isOwnMachine: processing?.machine === machineNow(),
      isFromElsewhere: isFromElsewhere && isArriving,
      sourceCanvasId: canvasId || id,
      targetCanvasId: id,
      displayJSONs: withMasks(data).map(({ id: own, type, isFill, sourceId }) => {
        return { id: own, type, isFill, sourceId, madeOf: madeOf?.get(own!) };
      }),
    });
  }

  async function handleNewDisplayAddDebounce({ fromProjectInit }: { fromProjectInit?: boolean } = {}): Promise<void> {
    // Only the opening of a cloud project holds the update back; later additions to the same
    // project pass, since fromProjectInit is then not set.
    const opensCloudProject = fromProjectInit && useCloudSyncQueueStore().cloudProjectId;
    if (neighbours.device.dataSource && !opensCloudProject) handleUpdateCanvasProcessParamsThrottle();
  }

  // ---- outlines

  async function extractContours(options: OutlineOptions = {}): Promise<{ hasBitmap: boolean; hasVector: boolean }> {
    const { offset = 2, joinType, keepInner, outlineGenerateType, query = 'selected' } = options;
    const outline = await canvas()?.generateOutline({
      offset,
      join: joinType,
      keepInner,
      dir: outlineGenerateType,
      query,
      toSaveResult: true,
      cap: joinType && CAPS[joinType],
    });
    // Without a canvas or a result, both answers are false.
    return { hasBitmap: outline?.hasBitmap ?? false, hasVector: outline?.hasVector ?? false };
  }

  async function clearOutline({ destroy = true } = {}): Promise<void> {
    // The two branches have opposite results: the default discards the outline, while destroy:
    // false confirms it.
    if (destroy) canvas()?.clearOutline();
    else canvas()?.confirmOutline();
  }

  function setGraphicsCurvesSetting(quality: string): void {
    // An own-property check, so that a name such as 'toString' isn't found on the prototype.
    // Unknown names leave the present setting untouched.
    const setting = Object.hasOwn(GRAPHICS_CURVES_SETTING_MAP, quality)
      ? GRAPHICS_CURVES_SETTING_MAP[quality as GRAPHICS_CURVES_QUALITY]
      : undefined;
    if (!setting) return;
    setCurves(setting);
    logger.info('=> curve quality', quality);
  }

  return {
    updateDisplayAttr,
    updateDisplayAttrNoRecord,
    handleNewDisplayAdd,
    handleNewDisplayAddDebounce,
    ...booleanActions(state),
    ...svgExport(state),
    ...simplerPaths(),
    ...coarsePictures(state),
    extractContours,
    clearOutline,
    setGraphicsCurvesSetting,
  };
};
