import { MachineType, PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import { LeadLineTool } from '../core/lead-lines/edit-plugin';
import { LeadLines } from '../core/lead-lines/lead-line-service';
import { LeadLineView } from '../core/lead-lines/view-plugin';
import { laserFields, laserType, laserValues, planningFields, planningValues } from '../core/laser-settings';
import { defineModel } from '../core/model';
import { extensionOf } from '../core/model-extension';

const { LASER_PLANE } = PROCESSING_MODE;
const { VECTOR_CUTTING, VECTOR_ENGRAVING } = PROCESSING_TYPE;
const { area, acceleration, travelSpeed } = MACHINE_LIMITS.KM610;

/** Cuts sheets of metal; what it cuts away counts. */
const cutter = defineModel({
  config: {
    id: 'KM610',
    productID: 'KM610',
    machineType: MachineType.LASER,
    defaultPower: 1200,
    defaultDeviceMode: LASER_PLANE,
    processingArea: { base: area },
    acceleration,
    travelSpeed,
    supportUrls: {
      guide: '/doc/km610/introduction',
      material: '/doc/km610/materials',
      updateLog: '/doc/km610/plug-in',
    },
    modeMsgTip: {},
    guideConfig: false,
    process: { processingStateMap: {}, enableRepeatProcess: { [LASER_PLANE]: true } },
    countTime: true,
  },
  modes: [{ value: LASER_PLANE, label: 'ext.mode.cut', icon: 'mode-plane', image: LASER_PLANE }],
  // What is new on its canvas is cut.
  types: [laserType(VECTOR_CUTTING, [LASER_PLANE]), laserType(VECTOR_ENGRAVING, [LASER_PLANE])],
  elementValues: {
    [VECTOR_CUTTING]: { ...laserValues[VECTOR_CUTTING], speed: 20, enableKerf: true, kerfDistance: 0.15 },
    [VECTOR_ENGRAVING]: laserValues[VECTOR_ENGRAVING],
  },
  elementFields: {
    [VECTOR_CUTTING]: laserFields[VECTOR_CUTTING],
    [VECTOR_ENGRAVING]: laserFields[VECTOR_ENGRAVING],
  },
  deviceValues: { [LASER_PLANE]: { material: 0, thickness: null, ...planningValues } },
  deviceFields: { [LASER_PLANE]: planningFields },
  speedScope: () => ({ min: 1, max: 150 }),
});

/** Where the beam pierces the sheet it leaves a mark: so it begins beside the outline. */
export class Ext extends extensionOf(cutter) {
  readonly tangentLine = new LeadLines(
    () => this.contexts.appContext.editorStore.canvas,
    () => {
      this.view.refresh();
      this.tellLines();
    },
    ({ id, sourceId = '' }) => {
      const { displays } = this.dataSource.currentDeviceData;
      const { processingType = VECTOR_CUTTING, processIgnore } = displays.get(id) ?? displays.get(sourceId) ?? {};
      return processingType === VECTOR_CUTTING && !processIgnore;
    },
    area,
  );
  private readonly view = new LeadLineView(this.tangentLine, () => this.tellLines());
  private readonly tool = new LeadLineTool(this.tangentLine);
  private shownOn?: QCanvas;
  readonly canvasPlugin = {
    TangentLineEditPlugin: { update: () => this.tool },
    TangentLineViewPlugin: {
      /** Another canvas than the one that is worked on has a view of its own. */
      update: ({ canvas }: { canvas?: QCanvas }) =>
        canvas ? new LeadLineView(this.tangentLine, undefined, () => canvas) : this.view,
    },
  };

  private tellLines(): void {
    this.emit('CUSTOM_PROJECT_DATA_UPDATE');
  }

  /** Lead lines show on the canvas that is worked on, while this machine is chosen. */
  private showLines(canvas: QCanvas | undefined): void {
    if (canvas === this.shownOn) return;
    this.shownOn?.unRegisterPlugin(this.view);
    this.shownOn = canvas;
    canvas?.registerPlugin(this.view);
  }

  override onActive(): void {
    super.onActive();
    this.showLines(this.tangentLine.canvas);
  }
  override onCanvasIdUpdate(): void {
    super.onCanvasIdUpdate();
    this.showLines(this.tangentLine.canvas);
  }
  override onInactivate(): void {
    super.onInactivate();
    this.tangentLine.finishCurMode();
    this.showLines(undefined);
  }

  /** The elements themselves keep the lines; this says which there are. */
  getCustomProjectData() {
    return { tangentLineData: this.tangentLine.getTangentLineDataById() };
  }

  override leadInsOf(elements: readonly SceneElement[], canvas: QCanvas): Map<string, number[][]> {
    const { lines, isAll } = this.tangentLine.linesToCut(elements, canvas);
    if (!isAll) this.warn('ext.lead_ins_left_out');
    return lines;
  }
}
