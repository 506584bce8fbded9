/*
 * Names and shapes the usage events of the editor: drawing, paths, lead-ins, materials and batch
 * templates. Everything ends in sensorsTrack, directly, through the two helpers below or through a
 * function from usageEvent. Many actions share one event name, such as edit, buttonClick or
 * operationResult, and differ only in a property like name or elementId, so that property must
 * stay distinct for each action. No state is kept, and the order of calls doesn't matter here.
 */
import { sensorsTrack, usageEvent as event } from './usage-client';

type Properties = Record<string, unknown>;

/**
 * Takes the element's id apart from the other properties, which are spread after it and would
 * replace an elementId of their own.
 */
const click = (elementId: string, properties: Properties = {}) =>
  sensorsTrack('buttonClick', { elementId, ...properties });
/**
 * The action becomes the `name` of a common edit event: gtmVectorEditor({ type: 'a' }) sends {
 * name: 'nodeEdit', type: 'a' }.
 */
const edit = (name: string, properties: Properties = {}) => sensorsTrack('edit', { name, ...properties });

export const gtmVectorEditor = ({ type }: { type: unknown }) => edit('nodeEdit', { type });
export const gtmVectorDraw = () => edit('vectorDraw');
export const gtmVectorExit = () => edit('vectorDrawExit');
export const gtmAnchorAdd = () => edit('addNode');
export const gtmFusionNode = () => edit('fusionNode');
/**
 * Doesn't use `click`, because there is no elementId to send; the type alone describes this
 * buttonClick.
 */
export const gtmAnchorTypeChange = ({ type }: { type: unknown }) => sensorsTrack('buttonClick', { type });
export const gtmParseNode = event('vecEditPointCount');
export const gtmCompoundPathEdit = ({ contourNum }: { contourNum: number }) =>
  sensorsTrack('compoundPathEdit', { contourNum });
export const gtmCreateRulerGuide = event('referLineGenerate');
export const gtmDistanceMeasureRuler = () => click('distanceMeasureRuler');
export const gtmBrennic = () => click('mapDesigner');
/**
 * The id is that of the chosen style and goes out as selectedStyles; elementId stays 'styleClose'.
 */
export const gtmStyleClose = (id: unknown) => click('styleClose', { selectedStyles: id });
export const gtmMockupDownload = (mcID: unknown) => click('mockupDownload', { mcID });

export const gtmRename = ({ name }: { name: string }) => sensorsTrack('rename', { name });
export const gtmClickLayer = ({ color }: { color: string }) => sensorsTrack('clickLayer', { color });
export const gtmLayerAndObjectList = event('layerAndObjectList');
export const gtmBackgroundVisible = ({ visible }: { visible: boolean }) =>
  sensorsTrack('setBackgroundVisible', { backgroundVisible: visible });
export const gtmUpdateSelectedAttributes = event('updateSelectedAttributes');
export const gtmGradientSwitch = (id: string) => sensorsTrack('tabSwitch', { elementId: id });
export const gtmGradientTypeChange = (value: unknown) => sensorsTrack('dropdownList', { value });
export const gtmOutline = event('generateOutline');
export const gtmBooleanOperation = event('booleanOperation');
export const gtmUnionCancel = () => click('unionCancel');
/**
 * Recorded as a toast with its duration: 2.5 seconds give { name: 'union', timeUse: 2.5 }.
 */
export const gtmUnionTime = (seconds: number) => sensorsTrack('toast', { name: 'union', timeUse: seconds });
export const gtmFlipOperation = event('flipOperation');
export const gtmCopyPaste = event('copyPaste');
export const gtmTextBend = event('textBend');
export const gtmTextEdit = event('textEdit');
export const gtmExportSvg = event('exportSvg');

/**
 * Common to the three lead-in events below, which are told apart by funcName 'autoGenerate' or
 * 'manualDraw' and by elementId 'leadInCheck'.
 */
const LEAD_IN = 'generateLeadInSetting';

interface LeadInTarget {
  type: string;
  /**
   * Wins over `type`: a target of type 'path' with this flag set is reported as 'compoundPath'.
   */
  isCompoundPath?: boolean;
}

/** `kind` 0 is a lead-in from inside. */
export const gtmTangentLineAutoGenerate = (
  kind: number,
  length: number,
  targets: LeadInTarget[],
  code?: unknown,
  data: unknown[] = [],
) =>
  sensorsTrack('dialogOperation', {
    name: LEAD_IN,
    funcName: 'autoGenerate',
    result: code ? 'fail' : 'success',
    fail_reason: code,
    leadInType: kind === 0 ? 'innerLeadIn' : 'outerLeadIn',
    leadInLength: length,
    leadInTarget: targets.map(({ type, isCompoundPath }) => (isCompoundPath ? 'compoundPath' : type)),
    leadInGenerationCount: data.length,
  });

/**
 * Only 0 means success here, whereas automatic generation also takes a missing code as success.
 */
export const gtmTangentLineCheck = (code: number) =>
  sensorsTrack('dialogOperation', {
    name: LEAD_IN,
    elementId: 'leadInCheck',
    result: code === 0 ? 'success' : 'fail',
    fail_reason: '',
  });

/**
 * Takes no arguments, so the keys shared with automatic generation are filled with empty values.
 */
export const gtmTangentLineManualGenerate = () =>
  sensorsTrack('dialogOperation', {
    name: LEAD_IN,
    funcName: 'manualDraw',
    result: 'success',
    leadInType: '',
    leadInTarget: [],
  });

export const gtmShowMaterialSelect = (materialList: unknown[]) => sensorsTrack('showMaterialSelect', { materialList });
/**
 * Wraps the one material in a list, so that materialList is an array here as in
 * gtmShowMaterialSelect.
 */
export const gtmSelectMaterial = (material: unknown) => click('materialConfirm', { materialList: [material] });
export const gtmSearchMaterialResultApply = event('searchResult');
export const gtmQrMaterialResultApply = (recognitionMaterial: unknown) =>
  click('recognitionMaterial', { recognitionMaterial });
/**
 * The fixed name separates this import from the batch template results, which use the same event.
 */
export const gtmSelectMaterialFromRiduVod = ({ result, msg }: { result: unknown; msg?: unknown }) =>
  sensorsTrack('operationResult', { name: 'riduvodImport', result, msg });

interface Outcome {
  result: 'success' | 'fail';
  /**
   * The batch template functions turn a missing reason into null, so the key is there for a
   * success too.
   */
  fail_reason?: string | null;
}

export const gmtBatchTemplateUpload = ({ result, fail_reason = null }: Outcome) =>
  sensorsTrack('operationResult', { name: 'uploadFile', result, fail_reason });
export const gmtBatchTemplateManualEdit = ({ result, fail_reason = null }: Outcome) =>
  sensorsTrack('operationResult', { name: 'manualEdit', result, fail_reason });
/**
 * The counts are spread as they come, so these field names are the keys that get recorded;
 * renaming one changes the data.
 */
export const gmtBatchTemplateNextOrConfirm = (counts: {
  templateNum: number;
  manuallyAddNum: number;
  nullNum: number;
  totalNum: number;
  ignoreNum: number;
}) => sensorsTrack('operationResult', { name: 'uploadFileConfirm', ...counts });
export const gmtBatchTemplateVarReport = (typeStyle: unknown[]) =>
  sensorsTrack('batchSet', { name: 'designData', typeStyle });
export const gtmBatchTemplateButtonNext = () => sensorsTrack('variableConfirm');
