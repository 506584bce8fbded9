import { pick } from 'lodash-es';
import { version } from '../bridge';
import { sendHttp } from '../services/http';
import { getServiceSettings } from '../services/service-settings';
import { getJsonFromLocalStorage } from '../settings';
import { allowsUsageData } from './consent';

const CLIENT_ID_KEY = 'ga4_client_id';
const CLIENT_ID = /^\d+\.[a-z0-9]+$/;
const MOST_AT_ONCE = 8;
const MOST_RETRIES = 3;

type Properties = Record<string, unknown>;

interface Waiting {
  payload: object;
  retries: number;
}

const origin = { identity_sn: '' };
const queue: Waiting[] = [];
let running = 0;

function getClientId(): string {
  const stored = localStorage.getItem(CLIENT_ID_KEY) ?? '';
  if (CLIENT_ID.test(stored)) return stored;
  const random = Array.from(crypto.getRandomValues(new Uint8Array(8)), byte => (byte % 36).toString(36)).join('');
  const id = `${Date.now()}.${random}`;
  localStorage.setItem(CLIENT_ID_KEY, id);
  return id;
}

const toValue = (value: unknown): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  try {
    return JSON.stringify(value);
  } catch {
    return '[Object]';
  }
};

/** Sends one event, or several with one set of properties for all or one for each. */
export function sendMeasurement(names: string | string[], properties: Properties | Properties[] = {}): void {
  if (!getTarget() || !allowsUsageData()) return;
  const events = [names].flat().map((name, index) => {
    const own = (Array.isArray(properties) ? properties[index] : properties) ?? {};
    const params = Object.fromEntries(Object.entries(own).map(([key, value]) => [key, toValue(value)]));
    return { name, params: { ...params, kvx_version: version, identity_sn: own.identity_sn || origin.identity_sn } };
  });
  const user = getJsonFromLocalStorage<{ uid?: string }>('userInfo');
  queue.push({ payload: { client_id: getClientId(), user_id: user?.uid, events }, retries: 0 });
  runQueue();
}

function getTarget() {
  const settings = getServiceSettings().measurement?.[localStorage.getItem('testEnv') ? 'test' : 'production'];
  return settings?.address ? settings : undefined;
}

function runQueue(): void {
  while (running < MOST_AT_ONCE) {
    const next = queue.shift();
    if (!next) return;
    running++;
    void send(next).finally(() => {
      running--;
      runQueue();
    });
  }
}

async function send(item: Waiting): Promise<void> {
  const target = getTarget();
  if (!target) return;
  const isShown = localStorage.getItem('testEnv') !== null || localStorage.getItem('showGa4') !== null;
  try {
    const params = { measurement_id: target.measurementId, api_secret: target.apiSecret };
    await sendHttp({ url: target.address, method: 'post', params, data: item.payload, timeout: 6000 });
    if (isShown) console.log('send ga4 success ===>', item.payload);
  } catch (error) {
    if (isShown) console.log('send ga4 error:', error);
    if (item.retries < MOST_RETRIES) queue.push({ ...item, retries: item.retries + 1 });
  }
}

export function updateGA4OriginInfo(info: Partial<typeof origin>): void {
  Object.assign(origin, info);
}

/** Keeps who is logged in; without an argument nobody is. */
export function updateUseInfo(info?: object | null): void {
  if (info) localStorage.setItem('userInfo', JSON.stringify(info));
  else localStorage.removeItem('userInfo');
}

export const ga4ConnectDevice = (properties: Properties = {}) => sendMeasurement('connectDevice', properties);

export const ga4UploadGCode = (properties: Properties) => {
  const names = ['scanDirection', 'material', 'size', 'processingMode', 'status', 'taskId'];
  sendMeasurement('uploadGCode', {
    ...pick(properties, names),
    processPath: properties.pathPlanning ?? properties.processPath,
    fillPath: properties.fillPlanning ?? properties.fillPath,
  });
};

export const ga4ProcessingResult = (properties: Properties) =>
  sendMeasurement(
    'processingResult',
    pick(properties, ['timeUse', 'estimatedTime', 'result', 'taskId', 'processingMode', 'material', 'identity_sn']),
  );
