/*
 * Ties usage events to a machine and sends those about connections, jobs and updates.
 * gtmDeviceInfoVariableData remembers the current machine and registers its details with the usage
 * client, so that later events carry them. trackFor replaces these details for a single event and
 * then restores them from the remembered machine. Most other functions only shape their properties
 * and pass them on, so they concern whichever machine is registered at the time.
 */
import { setSentryTags } from './error-reports';
import { ga4ConnectDevice, updateGA4OriginInfo } from './measurement';
import { sensorsTrack, withUsageClient } from './usage-client';

type Properties = Record<string, unknown>;

/** What usage events tell about a machine. */
export interface ReportedDevice {
  extId?: string;
  name?: string;
  snCode?: string;
  power?: unknown;
  connectType?: string;
  /** As shown to the user. */
  showVersion?: string;
  version?: unknown;
  standByTime?: unknown;
  workTime?: unknown;
  workTimes?: unknown;
  taskTimes?: unknown;
  taskTotal?: unknown;
  extVersion?: string;
}

/**
 * Undefined until the first machine is announced. The extra properties are kept too, since
 * restoring the machine needs both.
 */
let remembered: { device: ReportedDevice; extra: Properties } | undefined;

/**
 * JSON.stringify returns undefined for undefined, hence the empty text as the last resort; 3
 * becomes '3'.
 */
const toText = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''));

function register(device: ReportedDevice, extra: Properties): void {
  const { power, connectType, extId, name, snCode, standByTime, workTime, extVersion } = device;
  const version = device.showVersion ?? toText(device.version);
  // The first field that is set wins, and 0 counts as set: workTimes 0 beside taskTimes 3 gives 0.
  const workTimes = device.workTimes ?? device.taskTimes ?? device.taskTotal;
  const info = { power, connectType, extId, name, snCode, version, standByTime, workTime, workTimes, extVersion };
  withUsageClient(client => {
    // Extra properties come last and replace details of the same name.
    client.registerPage({ deviceInfo: { ...info, ...extra } });
    // An empty serial number falls back to extId too, which `??` wouldn't do.
    client.bind('identity_SN', snCode || extId || '');
  });
  setSentryTags({ deviceName: name, deviceSN: snCode, deviceVersion: version, extId, extVersion });
}

/** From now on events concern this machine. */
export function gtmDeviceInfoVariableData(device: ReportedDevice, extra: Properties = {}): void {
  remembered = { device, extra };
  register(device, extra);
  // Measurements get the serial number alone, without the fallback to extId, and trackFor leaves
  // this value as it is.
  updateGA4OriginInfo({ identity_sn: device.snCode ?? '' });
}

/** Sends an event about another machine than the remembered one. */
function trackFor(device: ReportedDevice | undefined, event: string, properties: Properties): void {
  // Only serial numbers are compared, so a device with the remembered number causes no swap,
  // whatever its other fields hold.
  const isOther = device && device.snCode !== remembered?.device.snCode;
  if (isOther) register(device, {});
  sensorsTrack(event, properties);
  // Must follow the event, or it would go out with the remembered machine's details. If none is
  // remembered, there is nothing to restore.
  if (isOther && remembered) register(remembered.device, remembered.extra);
}

export function gtmConnectDevice(properties: Properties): void {
  sensorsTrack('connectDevice', properties);
  ga4ConnectDevice(properties);
}

export const gtmDeviceException = (
  { code, msg, snCode }: { code?: unknown; msg?: unknown; snCode?: string },
  device?: ReportedDevice,
) => trackFor(device, 'deviceException', { code, msg, snCode });

export const trackProcessingResult = (result: unknown, device?: ReportedDevice, extra: Properties = {}) =>
  trackFor(device, 'processingResult', { result, ...extra });

/**
 * Adds readable keys beside the payload's own: isProcessByLayer true also gives layerSwitch 'on'.
 * The payload is spread last, so a layerSwitch of its own would win.
 */
const toJobProperties = (payload: Properties) => ({
  processPath: payload.pathPlanning,
  layerSwitch: payload.isProcessByLayer ? 'on' : 'off',
  fillPath: payload.fillPlanning,
  smartScan: payload.greedyTsp ? 'on' : 'off',
  ...payload,
});

export const gtmStartProcess = (payload: Properties) => sensorsTrack('startProcess', toJobProperties(payload));
export const gtmUploadGCode = (payload: Properties) => sensorsTrack('uploadGCode', toJobProperties(payload));
export const gtmDrawBorder = (properties: Properties) => sensorsTrack('drawBorder', properties);
export const gtmProcessAreaAxis = (area: { x: number; y: number; width: number; height: number }) =>
  sensorsTrack('processAreaAxis', area);
export const gtmExportGCode = (properties: { result: unknown; type?: unknown }) =>
  sensorsTrack('exportGCode', properties);
export const gtmImportGCode = ({ result }: { result: unknown }) => sensorsTrack('importGCode', { result });
export const gtmGenerateGCode = (properties: { timeUse: number; gcodeSize: number; taskId?: string }) =>
  sensorsTrack('generateGCode', properties);
export const trackEstimatedTime = (timeSec: number) => sensorsTrack('estimatedTime', { timeSec });
export const gtmWifiSearch = ({ searchNum }: { searchNum: number }) => sensorsTrack('wifiSearch', { searchNum });
export const gtmNetworkAbnormal = (properties: { errorType: 'wifi' | 'password' | 'PLC'; msg: object }) =>
  sensorsTrack('networkAbnormal', properties);
/**
 * The type is a default that the caller's properties can replace.
 */
export const gtmUpdatePlugin = (properties: Properties) =>
  sensorsTrack('updatePlugin', { type: 'newDeviceUpgrade', ...properties });
export const gtmFirmwareUSBUpdate = (properties: Properties) => sensorsTrack('updateUsb', properties);
export const gtmGetParameterList = ({ local, cloud }: { local: number; cloud: number }) =>
  sensorsTrack('getParameterList', { localParameterNum: local, cloudParameterNum: cloud });
export const gtmParameterOperation = ({ type }: { type: string }) =>
  sensorsTrack('parameterOperation', { name: 'parameterScheme', type });
export const gtmSetDisplayProcess = ({ name }: { name: string }) => sensorsTrack('setDisplayProcess', { name });
