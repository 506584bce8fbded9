/*
 * Turns what happens in the application into usage events. Each function hands an event name and
 * its properties to sensorsTrack, or is made by usageEvent for a fixed name. Many of them pick or
 * rename fields on the way, so a field that isn't named here doesn't leave with the event. Names
 * and keys are part of the data sent: changing a string changes the records although every caller
 * still compiles. Nothing is remembered between calls.
 */
import { sensorsTrack, usageEvent as event } from './usage-client';

type Properties = Record<string, unknown>;

/**
 * Shared by the functions whose events differ only in their properties; all of them are recorded
 * as buttonClick.
 */
const click = (properties: Properties) => sensorsTrack('buttonClick', properties);

export const gtmButtonClick = ({ name }: { name: string }) => click({ elementId: name });
export const gtmButtonClickWithType = ({ name, type }: { name: string; type: unknown }) =>
  click({ elementId: name, type });
export const gtmButtonClickCustom = event('buttonClick');
export const gtmDialogShow = event('dialogShow');
export const gtmDialogOperation = ({
  name,
  msg,
  type,
  page,
}: {
  name: string;
  msg?: unknown;
  type?: unknown;
  page?: unknown;
}) => sensorsTrack('dialogOperation', { name, msg, type, page });
export const gtmOperationResult = event('operationResult');
/**
 * Shares the event name dialogShow with gtmDialogShow, so only the properties tell the two apart.
 */
export const gtmGuideClick = (type: unknown) => sensorsTrack('dialogShow', { type });
/**
 * The state goes out as text under `type`: { name: 'grid', value: true } becomes { name: 'grid',
 * type: 'on' }.
 */
export const gtmSwitch = ({ name, value }: { name: string; value: boolean }) =>
  sensorsTrack('switch', { name, type: value ? 'on' : 'off' });
export const gtmShortcut = ({ type }: { type: string }) => sensorsTrack('shortcutKeys', { type });
export const gtmPageView = event('pageView');

export const gtmSoftwareStart = ({ type, cpu, arch }: { type?: unknown; cpu?: unknown; arch?: unknown }) =>
  sensorsTrack('softwareStart', { type, cpu, arch });
export const gtmSoftwareQuit = () => sensorsTrack('softwareQuit', { 'app-quit': true });
export const gtmSoftwareMenu = ({ name }: { name: string }) => sensorsTrack('softwareMenu', { name });
export const gtmOsInfo = event('getOsDetailInfo');
export const gtmContextInfo = event('getContextInfo');
export const gtmTabContext = event('renameContext');
export const gtmProjectCrash = event('projectCrash');
export const gtmProjectReload = event('projectReload');
/**
 * Recorded as fileException, so a search for the function's own name finds nothing in the data.
 */
export const gtmProjectRecover = ({ type, projectCounts }: { type: unknown; projectCounts: number }) =>
  sensorsTrack('fileException', { type, projectCounts });
export const gtmProcessingTask = ({ ids }: { ids: unknown[] }) => sensorsTrack('taskList', { list: ids });
export const gtmEvokePassport = event('evokePassport');
export const gtmLoginResult = event('loginResult');
export const gtmDxfPrecision = ({ value }: { value: number }) => sensorsTrack('dxfTolerance', { number: value });

/**
 * An alias: a menu entry 'open' arrives as a buttonClick with elementId 'open', like any other
 * button.
 */
export const gtmHomeNavMenu = gtmButtonClick;
/**
 * The button is sent as buttonName, not as elementId, so counts by elementId leave these clicks
 * out.
 */
export const gtmRecentFileMenu = ({ btnName, type }: { btnName: string; type: string }) =>
  click({ type, buttonName: btnName });
export const gtmCraftlet = event('clickCraftlet');

interface Banner {
  name: string;
  id: unknown;
  total: number;
  /** Position, from 1. */
  index: number;
}
/**
 * The position travels as `x`: the third of five banners gives x 3 and total 5. Clicks and
 * exposures both use this, which keeps their records comparable.
 */
const toBanner = ({ name, id, total, index }: Banner) => ({ name, id, total, x: index });
export const gtmClickBanner = (banner: Banner) => sensorsTrack('bannerClick', toBanner(banner));
export const gtmExposureBanner = (banner: Banner) => sensorsTrack('bannerExposure', toBanner(banner));
export const gtmExposureCase = ({ block_list }: { block_list: unknown[] }) =>
  sensorsTrack('caseExposure', { block_list });
/**
 * Here `x` holds the id of the case, while for banners it holds the position.
 */
export const gtmCaseMenu = (item: { id: unknown; name: string; type: string; btnName: string; blockName: string }) =>
  sensorsTrack('caseClick', {
    x: item.id,
    name: item.name,
    type: item.type,
    buttonName: item.btnName,
    block_name: item.blockName,
  });

export const gtmEnterCloud = event('enterCloud');
/**
 * The number of files goes out as `size`, a key that gtmDownloadCloud uses as well.
 */
export const gtmGetFileList = ({ total, memoryUse }: { total: number; memoryUse: number }) =>
  sensorsTrack('getFileList', { size: total, memoryUse });
export const gtmUploadCloud = event('uploadCloud');
export const gtmDownloadCloud = ({ size }: { size: number }) => sensorsTrack('downloadCloud', { size });
export const gtmRenameCloud = event('renameCloud');
export const gtmDeleteCloud = ({ type, result }: { type: string; result: string }) =>
  sensorsTrack('deleteCloud', { type, result });
export const gtmClickFileCloud = ({ id }: { id: unknown }) => sensorsTrack('clickFileCloud', { id });
export const gtmImportProject = event('importProject');
export const gtmImportFile = event('importFile');
export const gtmImportLayerCount = event('importLayerCount');
export const trackSave = event('saveProject');

export const gtmCloseNotifyPop = event('closeNotifyPop');
export const gtmCloseCentralPop = (type: unknown) => sensorsTrack('closeCentralPop', { type });
export const gtmAppearCentralPop = event('appearCentralPop');
export const gtmReadAll = event('allReadClick');
export const gtmListReadClick = event('listReadClick');
export const gtmViewDetailsClick = event('viewDetailsClick');
export const gtmGcodeView = ({ name, type }: { name: string; type: unknown }) => click({ name, type });
/**
 * Uses the event of gtmSwitch but passes `type` on unchanged, so the caller has to give the text
 * that is to be recorded.
 */
export const gtmGcodeViewOnlyCurrentTask = ({ name, type }: { name: string; type: unknown }) =>
  sensorsTrack('switch', { name, type });
