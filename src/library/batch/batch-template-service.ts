import { ref } from 'vue';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { useUnitData, type UnitData } from '@/project/canvas-view';
import { QCanvasManager } from '@/project/canvases/registry';
import { DEFAULT_LAYER_COLOR, DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import {
  importCurrentDisplays,
  importSmartDisplays,
  replaceDisplays,
  replaceSmartDisplays,
  updateVarDisplay,
} from './canvas/apply-values';
import { BATCH_TEMPLATE_PLUGIN_NAME, BatchTemplatePlugin } from './canvas/batch-template-plugin';
import { BatchTemplateData } from './data/batch-template-data';
import { addMachineView, machineViewOf, removeMachineView } from './canvas/machine-view';
import type { ResolvedCell } from './data/resolve-table';
import { varSourceType } from './names';
import { BatchTables } from './batch-tables';

/** True while the wizard is shown. */
export const batchTemplateModalVisible = ref(false);

const VARIABLE_FRAME = { color: 0xfac500, thickness: 2 };
const USUAL_FRAME = { color: 0x008177, thickness: 1 };

const makeVisible = (record: ElementRecord): ElementRecord => ({ ...record, visible: true, visibleState: true });

export const typeOfElement = ({ type }: ElementRecord): varSourceType => {
  if (type === DISPLAY_TYPE.TEXT) return varSourceType.TEXT;
  return type === DISPLAY_TYPE.BITMAP ? varSourceType.BITMAP : varSourceType.VECTOR;
};

/** Batch designs for the rest of the application, and for the packages of machine models. */
export class BatchTemplateService extends BatchTables {
  // ---- the wizard

  static toggleModalVisible(visible: boolean): void {
    if (!visible) this.cancelExtraBatchPanel();
    else if (!batchTemplateModalVisible.value) batchTemplateModalVisible.value = true;
  }

  static openExtraBatchPanel(): void {
    this.batchTemplateData?.resetBeginData();
  }

  static cancelExtraBatchPanel(): void {
    if (!batchTemplateModalVisible.value) return;
    this.destroyToolCanvas();
    batchTemplateModalVisible.value = false;
    this.toggleToolCanvasRunning(false);
  }

  // ---- the wizard's canvas

  static #plugin: BatchTemplatePlugin | undefined;
  /** Makes an element a variable; the first step lends a hand. */
  static addDisplayAsVar: ((element: ElementRecord) => void) | undefined;

  static async initCanvas(): Promise<QCanvas> {
    const canvas = await QCanvasManager.openToolCanvas();
    canvas.toWheelMode();
    canvas.unRegisterPluginByName(BATCH_TEMPLATE_PLUGIN_NAME);
    this.#plugin = new BatchTemplatePlugin();
    canvas.registerPlugin(this.#plugin);
    addMachineView(canvas);
    canvas.finishCurMode();
    canvas.clearSelected();
    this.toggleCanvasConfig(false);
    this.toggleToolCanvasRunning(true);
    return canvas;
  }

  /** The drawing behind the wizard stays to be seen: each has a renderer of its own. */
  static toggleToolCanvasRunning(running: boolean): void {
    if (running) QCanvasManager.activeToolCanvas();
    else QCanvasManager.toolCanvas.stop();
  }

  /** In the wizard elements are picked one by one, locked ones too, and stay where they are. */
  static toggleCanvasConfig(enabled: boolean): void {
    const canvas = QCanvasManager.toolCanvas;
    canvas.updateTransformerConfig({
      rotateEnabled: enabled,
      translateEnabled: enabled,
      handleEnabled: enabled,
      enableDBClick: enabled,
      outWireframeEnabled: enabled,
      wireframeStyle: enabled ? USUAL_FRAME : VARIABLE_FRAME,
    } as never);
    canvas.updateSelectorConfig({ active: enabled });
    canvas.updateTextCurveConfig({ handleEnabled: enabled });
    canvas.updatePointerConfig({
      multiSelect: { enabled },
      groupSelect: { enabled },
      hoverEnabled: enabled,
      lockSelectEnabled: !enabled,
      accuratePointSelectEnabled: !enabled,
    });
    canvas.updateViewportConfig({
      backdropVisible: enabled,
      gridVisible: enabled,
      focusOffsetRatio: 0,
      isRezieAlign: enabled,
    });
    canvas.updateAppConfig({ backdrop: 'images/alpha-bg.png' });
  }

  /** The template as its canvas is now, with what its variables show by themselves. */
  static readTemplate(data: BatchTemplateData): CanvasRecord {
    const canvas = QCanvasManager.getCanvas(data.canvasId)!;
    const template = canvas.exportCanvasProjectJSON();
    data.canvasData = template;
    data.syncVarListWithCanvas();
    this.readOwnContents(data, canvas);
    return template;
  }
  /** Shows the template, all of it. */
  static importCanvasDisplay(): void {
    const data = this.batchTemplateData;
    if (!data?.canvasData) return;
    const { displays, layerData, groupData } = data.canvasData;
    this.clearToolCanvas();
    this.#previewed.clear();
    const show = <Entry extends object>(table: Record<string, Entry>) =>
      Object.fromEntries(Object.entries(table).map(([key, entry]) => [key, { ...entry, visible: true }]));
    data.importDisplayIds = this.importDisplay({
      displays: displays.map(makeVisible),
      layerData: show(layerData) as CanvasRecord['layerData'],
      groupData: show(groupData) as CanvasRecord['groupData'],
    });
    machineViewOf(QCanvasManager.toolCanvas)?.refresh?.();
  }

  static importDisplay({
    displays,
    layerData,
    groupData,
  }: Pick<CanvasRecord, 'displays' | 'layerData' | 'groupData'>): string[] {
    const canvas = QCanvasManager.toolCanvas;
    canvas.updateDisplayConfig({
      originLayerData: { ...layerData },
      groupData,
      updateCanvasDisplay: false,
      layerColor: DEFAULT_LAYER_COLOR,
      layerTag: DEFAULT_LAYER_COLOR,
    });
    return this.#addToToolCanvas(displays);
  }
  static #addToToolCanvas(displays: readonly ElementRecord[]): string[] {
    return QCanvasManager.toolCanvas.importDisplayJSON(displays, {
      createNewID: false,
      createNewGroupTag: false,
      needRecord: false,
      autoSelected: false,
      ignoreUpdateZOrder: true,
      returnType: 'id',
    });
  }

  static clearToolCanvas(): void {
    const canvas = QCanvasManager.toolCanvas;
    canvas.clearSelected();
    if (canvas.getInteractiveElements().length) canvas.removeElements('all');
  }

  static destroyToolCanvas(): void {
    this.toggleCanvasConfig(true);
    if (this.#plugin) QCanvasManager.toolCanvas.unRegisterPlugin(this.#plugin);
    this.#plugin = undefined;
    removeMachineView(QCanvasManager.toolCanvas);
    this.clearToolCanvas();
    if (this.batchTemplateData) this.batchTemplateData.importDisplayIds = [];
  }

  static setDisplaysAsVar(ids: string[]): void {
    if (ids.length)
      this.#plugin?.highlightWithHull(QCanvasManager.toolCanvas.getDisplayCenterRotateBoundsInfo({ query: ids }));
  }
  static removeDisplaysVar(ids: string[]): void {
    this.#plugin?.resetHighlight(ids);
  }

  static getBatchDisplayAttr(id: string) {
    return QCanvasManager.toolCanvas.getBatchDisplayAttr(id);
  }

  static updateSelected(id: string): void {
    const canvas = QCanvasManager.toolCanvas;
    if (id) canvas.selectSpecDisplays([id]);
    else canvas.clearSelected();
  }

  static fitScreenToAllDisplay(): void {
    QCanvasManager.toolCanvas.setDisplaysToFit('all');
  }

  static getUnitData(): UnitData {
    return useUnitData().value;
  }

  static findMaxAreaDisplay(): string | undefined {
    const areas = (this.batchTemplateData?.canvasData?.displays ?? []).map(({ id = '' }) => {
      const { width = 0, height = 0 } = this.getBatchDisplayAttr(id)?.groupBounds ?? {};
      return { id, area: width * height };
    });
    const largest = areas.reduce((best, next) => (next.area > best.area ? next : best), { id: '', area: 0 });
    return largest.id || undefined;
  }

  static setAllAsVar(): void {
    for (const display of this.batchTemplateData?.canvasData?.displays ?? []) this.addDisplayAsVar?.(display);
  }

  /** A row on the wizard's canvas: what it leaves empty isn't seen, and what no row exchanges is as the template has it. */
  static async previewVarDisplay(entries: readonly ResolvedCell[]): Promise<void> {
    const canvas = QCanvasManager.toolCanvas;
    const show = (id: string, visible: boolean) => {
      const element = canvas.getElementById(id);
      if (element) Object.assign(element, { visible, visibleState: visible });
    };
    const template = this.batchTemplateData?.canvasData?.displays ?? [];
    for (const { id, sourceData, isReplace = true } of entries) {
      // A drawing may consist of several elements; only the first one has the variable's id.
      const others = this.#previewed.get(id) ?? [];
      const former = isReplace ? others : [id, ...others];
      const isSelected = canvas.selected[0]?.id === id;
      if (former.length) canvas.removeElements(former);
      this.#previewed.delete(id);
      if (isReplace) show(id, Boolean(sourceData));
      else this.#addToToolCanvas(template.filter(record => record.id === id).map(makeVisible));
      // Whoever walks through the rows stays in the column.
      if (isSelected && !isReplace) this.updateSelected(id);
    }
    const options = { isNeedRefreshZOrder: false, onFailure: (id: string) => show(id, false) };
    const answers = await updateVarDisplay(entries, canvas, options);
    for (const [id, ids] of answers.flatMap(answer => Object.entries(answer))) {
      const others = ids.filter(other => other !== id);
      this.#previewed.set(id, others);
    }
    machineViewOf(QCanvasManager.toolCanvas)?.refresh?.();
  }
  static readonly #previewed = new Map<string, string[]>();

  // ---- rows on copies of the template

  static readonly importCurrentDisplays = importCurrentDisplays;
  static readonly importSmartDisplays = importSmartDisplays;
  static readonly replaceDisplays = replaceDisplays;
  static readonly replaceSmartDisplays = replaceSmartDisplays;
  static readonly updateVarDisplay = updateVarDisplay;
}
