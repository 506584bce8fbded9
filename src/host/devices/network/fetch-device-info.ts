import { get } from 'node:http';
import { PATHS } from '@/protocol/machine-commands';
import { type DeviceModel, findDiscoveredModel, parseProductByVersion } from '@/protocol/device-models';

export interface DeviceInfo {
  ip: string;
  version: string;
  name: string | number;
}

export const MACHINE_PORT = 8080;
/** A machine says little; whatever talks more is something else. */
const LONGEST_ANSWER = 1 << 16;

const DEVICE_HTTP_API = ['version', 'version_v2', 'get_dev_name'];

/** Over a connection of its own: one that was kept may lead to a machine that has been switched off since. */
const readText = (url: string, signal: AbortSignal): Promise<string> =>
  new Promise((resolve, reject) => {
    const request = get(url, { agent: false, signal }, response => {
      const parts: Buffer[] = [];
      let length = 0;
      response.on('data', (part: Buffer) => {
        parts.push(part);
        if ((length += part.length) > LONGEST_ANSWER) request.destroy(new Error('The answer is too long.'));
      });
      response.on('error', reject).on('end', () => resolve(Buffer.concat(parts).toString()));
      if (response.statusCode !== 200) request.destroy(new Error(`It answers ${response.statusCode}.`));
    });
    request.on('error', reject);
  });

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
};

const ask = async (ip: string, path: string, signal: AbortSignal): Promise<unknown> => {
  const url = `http://${ip}:${MACHINE_PORT}${path}`;
  try {
    return parse(await readText(url, signal));
  } catch (error) {
    if (!signal.aborted) console.debug('=> request error', url, error);
    return undefined;
  }
};

const field = (answer: unknown, name: string): unknown =>
  typeof answer === 'object' && answer !== null ? (answer as Record<string, unknown>)[name] : undefined;

export interface FetchOptions {
  models: readonly DeviceModel[];
  /** Milliseconds for everything. */
  timeout?: number;
  signal?: AbortSignal;
}

/**
 * Asks an address whether a machine is there; nothing when it names no version. Machines tell their version in two
 * places: the first that belongs to a known model counts.
 */
export const fetchDeviceInfo = async (
  ip: string,
  { models, timeout = 6000, signal }: FetchOptions,
): Promise<DeviceInfo | undefined> => {
  const limit = AbortSignal.timeout(timeout);
  const ending = signal ? AbortSignal.any([signal, limit]) : limit;
  const [first, second, title] = await Promise.all(
    DEVICE_HTTP_API.map(action => ask(ip, `${PATHS.system}?action=${action}`, ending)),
  );
  const texts = [field(first, 'version'), field(second, 'package_version'), second, first];
  const versions = texts.filter((text): text is string => typeof text === 'string' && text !== '');
  const version =
    versions.find(text => findDiscoveredModel(text, models)) ??
    versions.find(text => parseProductByVersion(text, models)) ??
    versions[0];
  if (version === undefined) return undefined;
  const name = field(title, 'name') ?? title;
  return { ip, version, name: typeof name === 'string' || typeof name === 'number' ? name : '' };
};

/** Nothing when there is no answer, or a machine that has none. */
export const fetchSerialNumber = async (ip: string): Promise<string | undefined> => {
  const number = field(field(await ask(ip, PATHS.facts, AbortSignal.timeout(3000)), 'data'), 'snCode');
  return typeof number === 'string' && number ? number : undefined;
};
