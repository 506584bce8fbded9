import { isEqual } from 'lodash-es';
import { activeBlockOf, type ElementParameters, type TypeParameters } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import { transformMaterialData, type MaterialParameters } from '@/platform/transform-material-data';
import {
  DATA_SOURCE_EVENTS,
  MATERIAL_PLAN_TYPE,
  MaterialType,
  PROCESSING_MODE,
  PROCESSING_TYPE,
} from '@/protocol/processing';
import type { Values } from '@/project/device-extension';
import { ElementValues } from './element-values';
import { isOwnChoice, letGo, makeOwn, setOwn, settle, takeAdvice } from './whose-value';

/** In the order in which a material for knives is asked for them. */
const KNIVES: [type: string, head: string][] = [
  [PROCESSING_TYPE.KNIFE_CUTTING, 'PASSIVE_KNIFE'],
  [PROCESSING_TYPE.ACTIVE_KNIFE_CUT, 'ACTIVE_CUT'],
  [PROCESSING_TYPE.ACTIVE_DISC_PRESS, 'ACTIVE_DISC'],
];

/** What materials do to the parameters of a canvas and its elements. */
export abstract class MaterialValues extends ElementValues {
  set officialMaterial({ id, value }: { id: string; value?: Material }) {
    if (value) this.officialMaterials.set(id, value);
    else this.officialMaterials.delete(id);
  }
  getOfficialMaterial(canvasId = this.canvasId): Material | undefined {
    return this.officialMaterials.get(canvasId);
  }

  // ---- laser and press

  /** The material's values for another tool; without any, the user's own go on with it. */
  private changeTool(canvasId: string, type: string, record: TypeParameters, tool: Values): void {
    const change = { mode: this.data[canvasId]?.mode, planType: MATERIAL_PLAN_TYPE.OFFICIAL, values: tool };
    if (this.follow(this.officialMaterials.get(canvasId), type, record, change))
      settle(record, this.getDefaultElementValues()[type]);
    else makeOwn(record, tool);
  }

  setLaser(canvasId: string, id: string, laser: unknown): void {
    const canvas = this.data[canvasId];
    this.noteChange(canvasId);
    for (const [type, record] of Object.entries(canvas?.displays[id]?.data ?? {})) {
      if (activeBlockOf(record).laser === undefined) continue;
      const isOwn = !canvas.data.material || record.materialType !== MaterialType.OFFICIAL;
      if (isOwn) setOwn(record, { laser });
      else this.changeTool(canvasId, type, record, { laser });
    }
  }

  batchUpdateLaser(laser: unknown): void {
    for (const [canvasId, { displays }] of Object.entries(this.data))
      for (const id of Object.keys(displays)) this.setLaser(canvasId, id, laser);
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  setPress(canvasId: string, id: string, press: unknown): void {
    const element = this.data[canvasId]?.displays[id];
    const record = element?.data[element.processingType];
    if (!record) return;
    this.changeTool(canvasId, element.processingType, record, { press });
    this.noteChange(canvasId);
  }

  // ---- a square of a test card

  setMatrixParamFromOutside({
    processingType,
    planType: askedPlan,
    laser,
    matrix = {},
  }: {
    processingType: string;
    planType?: string;
    laser?: string;
    matrix?: Values;
  }): void {
    const { mode } = this.getDeviceFormValues();
    for (const [id, element] of Object.entries(this.getProcessingData())) {
      if (element.processingType !== processingType) continue;
      const record = this.typeRecordOf(id);
      const { planType = '', values = {} } =
        this.recommend(this.getOfficialMaterial(), processingType, record, { mode, planType: askedPlan }) ?? {};
      if (laser && values.laser && values.laser !== laser) continue;
      const recommended = Object.fromEntries(Object.keys(matrix).map(key => [key, values[key] ?? 0]));
      if (isEqual(matrix, recommended)) this.setMaterialType(id, { type: planType, data: values });
      else this.setMatrixParam(id, matrix);
    }
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  // ---- choosing a material

  protected setMaterial(
    given: Material & { justUpdateProcessingData?: boolean; isFirstGetMaterialListFromCommon?: boolean },
  ): void {
    const { justUpdateProcessingData: isRefresh, isFirstGetMaterialListFromCommon: isFirstList, ...material } = given;
    const canvas = this.data[this.canvasId];
    if (!canvas) return;
    const deviceValues = this.deviceValuesOf(material);
    const isChosen = Number(material.id) > 0;
    const isSame = material.id === canvas.data.material;
    this.officialMaterial = { id: this.canvasId, value: isChosen ? material : undefined };
    if (!isRefresh) Object.assign(canvas.data, deviceValues);

    for (const element of Object.values(canvas.displays)) {
      for (const [type, record] of Object.entries(element.data)) {
        const isAdvised = record.materialType === MaterialType.OFFICIAL;
        if (isRefresh && !isAdvised) continue;
        const advice = this.recommend(material, type, record, { mode: canvas.mode });
        // In another mode it says it anew, but takes back nothing that was set on it.
        if (advice && isSame && isOwnChoice(record, advice)) continue;
        if (advice) takeAdvice(record, advice);
        else if (!isFirstList || isAdvised) letGo(record);
      }
      this.settle(element);
    }

    if (canvas.mode === PROCESSING_MODE.KNIFE_COMBINE && material.id !== 0 && !isRefresh)
      this.chooseKnife(material, canvas.displays);
    const { mode, displays } = canvas;
    this.materialExtHook.afterApplyMaterial?.({ mode, deviceValues: canvas.data, displays });
  }

  private deviceValuesOf(material: Material): Values {
    const { kvxUsed = [], id, diameter, thickness, fanGear, purifierGear } = material as Values;
    const values: Values = {
      ...Object.fromEntries((kvxUsed as string[]).map(name => [name, material[name]])),
      kvxUsed,
      material: id,
      ...(diameter ? { diameter, perimeter: diameter * Math.PI } : this.measuredSize()),
      thickness: thickness || null,
      fanGear,
      purifierGear,
    };
    return this.materialExtHook.beforeApplyMaterialDevicesValues?.(values) ?? values;
  }

  /** What the user has measured of a round workpiece stays with another material; what the last one has brought goes. */
  private measuredSize(): Values {
    const { diameter = null, perimeter = null } = this.currentModeData;
    const isBrought = diameter === this.getOfficialMaterial()?.diameter;
    return isBrought ? { diameter: null, perimeter: null } : { diameter, perimeter };
  }

  private chooseKnife(material: Material, displays: Record<string, ElementParameters>): void {
    const knife = KNIVES.find(([type]) => (material.processingData?.[type] as unknown[] | undefined)?.length);
    if (!knife) return;
    const [type, head] = knife;
    let isChanged = false;
    for (const element of Object.values(displays)) {
      if (this.getImageType(element.type) === 'BITMAP' || element.processingType === type) continue;
      Object.assign(element, { processingType: type, processHead: head });
      isChanged = true;
    }
    if (isChanged) this.emit(DATA_SOURCE_EVENTS.KNIFE_COMBINE_MATERIAL_TOAST);
  }

  /** After a project was read: what its materials recommend today. */
  batchUpdateOfficialMaterial(materials: Material[], stored: Material[] = [], parameters?: MaterialParameters): void {
    for (const [id, { mode, data, displays }] of Object.entries(this.data)) {
      if (!data.material) continue;
      const isWanted = (candidate: Material) => candidate.id === data.material;
      const material = materials.find(isWanted) ?? this.convertMaterial(stored.find(isWanted), mode, parameters);
      if (material) this.officialMaterial = { id, value: material };
      for (const element of Object.values(displays)) {
        for (const [type, record] of Object.entries(element.data)) {
          if (record.materialType !== MaterialType.OFFICIAL) continue;
          const isSaid = this.follow(material, type, record, { mode });
          // A project whose material isn't known here keeps the values that it was saved with.
          if (!isSaid && (material || !record.advised)) letGo(record);
        }
        this.settle(element);
        this.fit({ ...data, mode }, element);
      }
    }
  }

  protected convertMaterial(material: Material | undefined, deviceMode: string, parameters?: MaterialParameters) {
    if (!material || !parameters) return undefined;
    const { materialProcessDataParse: afterExtTransform } = this.materialExtHook;
    return transformMaterialData({ ...parameters, deviceMode, materialList: [material], afterExtTransform })[0];
  }

  // ---- what was deleted

  removeProcessingParam(schemeId: string | number): void {
    this.forget([schemeId]);
  }

  setMaterialTypeCustomize(schemeIds: (string | number)[]): void {
    this.forget(schemeIds);
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }

  private forget(ids: (string | number)[]): void {
    for (const [canvasId, { displays }] of Object.entries(this.data))
      for (const record of Object.values(displays).flatMap(({ data }) => Object.values(data))) {
        if (!ids.includes(record.materialType)) continue;
        record.materialType = MaterialType.CUSTOMIZE;
        this.noteChange(canvasId);
      }
  }

  setParamTemplateCustomize(templateIds: string[]): void {
    for (const [canvasId, { data }] of Object.entries(this.data)) {
      if (!templateIds.includes(data.paramTemplate)) continue;
      data.paramTemplate = MaterialType.CUSTOMIZE;
      this.noteChange(canvasId);
    }
    this.emit(DATA_SOURCE_EVENTS.UPDATE_FORM_DATA);
  }
}
