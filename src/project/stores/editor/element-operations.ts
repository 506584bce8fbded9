import { withMasks, type ElementRecord } from '@/canvas/model/record';
import { WorkerManager } from '@/canvas/q-canvas/worker-manager';
import { setGraphicsCurvesSetting as setCurves } from '@/geometry/curve-settings';
import { PathData } from '@/geometry/path-data';
import {
  gtmBooleanOperation,
  gtmExportSvg,
  gtmUnionCancel,
  gtmUnionTime,
  gtmUpdateSelectedAttributes,
} from '@/platform/analytics/editor-events';
import { createPromiseHandler } from '@/platform/async';
import { saveSVGFile } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { SkiaJoinType } from '@/project/editor-constants';
import { DISPLAY_TYPE, GRAPHICS_CURVES_SETTING_MAP, type GRAPHICS_CURVES_QUALITY } from '@/protocol/canvas-defaults';
import { EXPORT_SVG_NO_TEXT_TIPS } from '@/protocol/processing';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import type { BooleanRequest } from '@/workers/clients/path-boolean';
import type { ClipTypeName } from '@/workers/polygon-clipping';
import { QCanvasManager } from '../../canvases/registry';
import type { ContentRecord } from '../../clipboard/content-record';
import { VERSION } from '../../document/build';
import { neighbours } from '../../neighbours';
import { handleUpdateCanvasProcessParamsThrottle } from '../../project-mirror';
import { useDisplayStore } from '../display-store';
import { useEditorState } from '../editor-state';
import { machineNow } from './copied-parameters';
import { exportSvgTextOption, progressDialogPercent, progressDialogVisible, updateBoolOpTips } from './dialogs';
import { endEdits, exitCanvasAllEditing } from './modes-and-selection';
import { SUPERSEDED, type EditorState, type LowResolutionBitmap } from './state';
import { boolTasks, type CancellableTask } from './task-scheduler';

const LOW_RESOLUTION = 150;
/** An export ends with these when its dialog is closed or another export takes its place. */
const GIVEN_UP = ['CANCEL', SUPERSEDED];
const CAPS: Record<string, string> = {
  [SkiaJoinType.Bevel]: 'square',
  [SkiaJoinType.Round]: 'round',
  [SkiaJoinType.Miter]: 'butt',
};

export interface SimplifyOptions {
  path?: string | string[];
  threshold?: number;
  repeatTime?: number;
  smoothAngle?: number;
  isSimplify?: boolean;
}

export interface OutlineOptions {
  offset?: number;
  joinType?: string;
  keepInner?: boolean;
  outlineGenerateType?: ('inner' | 'external')[];
  query?: string | string[];
}

const countNodes = (path: string) =>
  new PathData()
    .addString(path)
    .toPathEditData()
    .contours.reduce((sum, nodes) => sum + nodes.length, 0);

/** Changes and products of the elements on the current canvas. */
export const elementActions = (state: EditorState) => {
  const canvas = () => QCanvasManager.canvas;
  const targets = (ids?: string[]): string[] =>
    ids?.length ? ids : state.selected.value.data.flatMap(({ id }) => id ?? []);

  async function updateDisplayAttr(
    attributes: Record<string, any>,
    { needRecord = true }: { needRecord?: boolean } = {},
    ids?: string[],
  ): Promise<void> {
    const panel = useDisplayStore();
    for (const [key, value] of Object.entries(attributes)) panel.updateDisplayAttrValue({ key, value });
    canvas()?.updateSelectedAttributes(attributes, targets(ids), { needRecord });
    gtmUpdateSelectedAttributes(attributes);
  }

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
    const { dataSource } = neighbours.device;
    if (!dataSource) return;
    const { canvasId, processing, isFromElsewhere, isArriving } =
      QCanvasManager.clipboardData as Partial<ContentRecord>;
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
    const opensCloudProject = fromProjectInit && useCloudSyncQueueStore().cloudProjectId;
    if (neighbours.device.dataSource && !opensCloudProject) handleUpdateCanvasProcessParamsThrottle();
  }

  // ---- boolean operations

  const usesClipper = () => (globalThis as { BOOL_OP_MODE?: string }).BOOL_OP_MODE === 'clipper';

  let shownTask: CancellableTask | undefined;
  const endProgress = (task: CancellableTask) => {
    if (task === shownTask) progressDialogVisible(false);
  };

  /** The result's path and fill rule; nothing when the user has cancelled. */
  async function combine(
    type: string,
    info: ReturnType<NonNullable<ReturnType<typeof canvas>>['getBoolEleInfo']>,
  ): Promise<{ dPath: string; fillRule?: string } | undefined> {
    if (usesClipper())
      try {
        return { dPath: await WorkerManager.clipperWorker.boolCalculate({ type: type as ClipTypeName, info }) };
      } finally {
        WorkerManager.destroyClipperHelper();
      }
    const { skiaData } = info;
    if (!skiaData) return { dPath: '' };
    const client = WorkerManager.getBoolOpHelper();
    client.init(skiaData as BooleanRequest, () => {});
    const task = {
      runTask: () => client.runTask(),
      cancelTask: () => client.cancelTask(),
      get percent() {
        return client.taskInfo.percent;
      },
    };
    // One at a time: both would take the same elements away.
    boolTasks.cancelTask(Number(state.scheduleTask.value.taskID));
    const taskID = boolTasks.addTask(task);
    state.scheduleTask.value = { category: 'bool', taskID };
    const outcome = await boolTasks.runTask<{ dPath: string; fillRule: string }>(taskID);
    if (outcome.status === 'cancel') return undefined;
    if (outcome.status === 'fail') throw outcome.res;
    return outcome.res;
  }

  async function boolOperation(type: string): Promise<void> {
    exitCanvasAllEditing();
    const one = canvas();
    if (!one) return;
    const start = performance.now();
    const selection = [...one.selected];
    boolTasks.behaviours = {
      start: task => {
        shownTask = task;
        progressDialogPercent(0);
        progressDialogVisible(true);
      },
      running: ({ percent = 0 }) => progressDialogPercent(percent),
      done: endProgress,
      cancel: endProgress,
    };
    let result: Awaited<ReturnType<typeof combine>>;
    const info = one.getBoolEleInfo(type, selection, { mode: usesClipper() ? 'clipper' : 'skia' });
    try {
      result = await combine(type, info);
    } catch (error) {
      logger.error('boolean operation error: ', error);
      gtmBooleanOperation({ result: 'fail', type });
      useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'editor.project.shapes_not_combined' });
      return;
    }
    if (!result) {
      gtmUnionCancel();
      return;
    }
    gtmBooleanOperation({ result: 'success', type });
    if (!result.dPath || /^M0,?\s?0$/.test(result.dPath.trim())) {
      const promiseHandler = createPromiseHandler<unknown>();
      updateBoolOpTips({ visible: true, promiseHandler });
      await promiseHandler.promise.catch(() => {});
      return;
    }
    // While the workers were busy, an operand may have gone.
    if (selection.some(({ destroyed }) => destroyed)) return;
    const { isFill, layerColor, layerTag, visible, inheritAttr = {}, selectedIds = [] } = info;
    one.drawBoolResult(type, result.dPath, {
      isFill,
      layerColor,
      layerTag,
      visible,
      inheritAttr,
      selectedIDs: selectedIds,
      ...(result.fillRule && { fillRule: result.fillRule }),
    });
    gtmUnionTime((performance.now() - start) / 1000);
  }

  // ---- SVG

  async function askAboutTexts(): Promise<void> {
    if (localStorage.getItem(EXPORT_SVG_NO_TEXT_TIPS) === 'true') return;
    const promiseHandler = createPromiseHandler<unknown>();
    exportSvgTextOption({ visible: true, promiseHandler });
    await promiseHandler.promise;
  }

  async function exportSVG({ onlySelected = false, source = 'auto' } = {}): Promise<void> {
    const report = { entry: source, size: 0, suffix: 'svg', result: true, type: '' };
    state.exportSvgState.value = 'processing';
    try {
      const one = canvas();
      await endEdits();
      const exported = await one?.exportSVGString({
        objs: onlySelected ? 'selected' : 'all',
        // Whoever selects a group means what shows of it; what is hidden alone is meant itself.
        hidesHidden: !onlySelected || one.selected.some(({ visible }) => visible),
        template: (_properties, parts) => {
          const [head] = parts.doc().split('<svg', 1);
          return [head, parts.svg({ 'kvx:version': VERSION })];
        },
      });
      if (!exported) throw new Error('Unexpected return value from exportSVG()');
      if (exported.objTypeCounts?.[DISPLAY_TYPE.TEXT]) await askAboutTexts();
      await saveSVGFile(exported.data);
      report.size = exported.data.length;
      state.exportSvgState.value = 'success';
    } catch (error) {
      report.result = false;
      report.type = error instanceof Error ? error.message || (error.stack ?? '') : String(error);
      state.exportSvgState.value = 'fail';
      if (!GIVEN_UP.includes(report.type)) {
        logger.error('=> exportSVG', error);
        useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'device.setting.export_fail' });
      }
    }
    gtmExportSvg(report);
  }

  // ---- simpler paths

  async function simplify(options: SimplifyOptions): Promise<string | string[]> {
    const { path = '', threshold = 0.5, repeatTime = 1, smoothAngle = 0, isSimplify = false } = options;
    if (!isSimplify || threshold === 0) return path;
    const results: (string | null)[] = await WorkerManager.simplifyPathWorker.simplifyPath(path, {
      threshold,
      repeatTime,
      smoothAngle,
    });
    const better = [path].flat().map((given, i) => {
      const simpler = results[i];
      return simpler && countNodes(simpler) <= countNodes(given) ? simpler : given;
    });
    return Array.isArray(path) ? better : better[0];
  }

  async function simplifyPath(
    options: SimplifyOptions & { needRecord?: boolean; isAbortResult?: { isAbort?: boolean } },
  ): Promise<unknown> {
    const result = await simplify(options);
    if (options.isAbortResult?.isAbort) return undefined;
    const path = Array.isArray(result) ? result.join(' ') : result;
    return canvas()?.updateCurEditorPath({ path }, { needRecord: options.needRecord ?? false });
  }

  // ---- pictures that would look coarse

  const isNewWarning = (item: LowResolutionBitmap, before: LowResolutionBitmap | undefined): boolean => {
    if (!before) return true;
    const sameSize = before.width === item.width && before.height === item.height;
    if (!sameSize) return before.dpi !== item.dpi;
    return before.dpi === item.dpi && before.base64 !== item.base64;
  };

  async function updateBitmapList(): Promise<number[]> {
    const one = canvas();
    const ids = useEditorState().allDisplays.flatMap(({ id, type }) => (type === DISPLAY_TYPE.BITMAP && id ? id : []));
    const found: LowResolutionBitmap[] = [];
    const warnings: number[] = [];
    for (const record of ids.length && one ? one.getMultiDisplayJSON(ids, { texture: true }) : []) {
      if (!record.dpi) continue;
      const dpi = Math.round(Math.min(record.dpi.dpiX, record.dpi.dpiY));
      if (dpi >= LOW_RESOLUTION) continue;
      const id = record.id!;
      const thumbnail = await one!.exportObjThumbnail({ query: [id], frame: { width: 48, height: 48 } });
      const before = state.bitmapList.value.find(known => known.id === id);
      const { width, height, base64 } = record as LowResolutionBitmap;
      const item = { id, dpi, thumbnail: String(thumbnail?.data ?? ''), width, height, base64 };
      const isNew = isNewWarning({ ...item, showMsg: false }, before);
      if (isNew) warnings.push(dpi);
      found.push({ ...item, showMsg: isNew || (before?.showMsg ?? false) });
    }
    state.bitmapList.value = found;
    return warnings;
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
    return { hasBitmap: outline?.hasBitmap ?? false, hasVector: outline?.hasVector ?? false };
  }

  async function clearOutline({ destroy = true } = {}): Promise<void> {
    if (destroy) canvas()?.clearOutline();
    else canvas()?.confirmOutline();
  }

  function setGraphicsCurvesSetting(quality: string): void {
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
    boolOperation,
    exportSVG,
    simplify,
    simplifyPath,
    updateBitmapList,
    extractContours,
    clearOutline,
    setGraphicsCurvesSetting,
  };
};
