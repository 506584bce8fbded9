import { type DeviceModel, findDiscoveredModel, parseProductByVersion } from '@/protocol/device-models';

export interface DeviceInfo {
  ip: string;
  version: string;
  name: string | number;
}

export const MACHINE_PORT = 8080;
/** A machine says little; whatever talks more is something else. */
const LONGEST_ANSWER = 1 << 16;

const QUESTIONS = ['version', 'version_v2', 'get_dev_name'];

const readText = async ({ body }: Response): Promise<string> => {
  const parts: Uint8Array[] = [];
  let length = 0;
  for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
    length += part.length;
    if (length > LONGEST_ANSWER) throw new Error('The answer is too long.');
    parts.push(part);
  }
  return Buffer.concat(parts).toString();
};

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
};

const ask = async (ip: string, action: string, signal: AbortSignal): Promise<unknown> => {
  const url = `http://${ip}:${MACHINE_PORT}/system?action=${action}`;
  try {
    const response = await fetch(url, { signal, redirect: 'error' });
    const answer = await readText(response);
    return response.ok ? parse(answer) : undefined;
  } catch (error) {
    if (!signal.aborted) console.debug('=> request error', url, error);
    return undefined;
  }
};

const field = (answer: unknown, name: string): unknown =>
  typeof answer === 'object' && answer !== null ? (answer as Record<string, unknown>)[name] : undefined;

export interface IdentifyOptions {
  models: readonly DeviceModel[];
  /** Milliseconds for everything. */
  timeout?: number;
  signal?: AbortSignal;
}

/**
 * Asks an address whether a machine is there; nothing when it names no version. Machines tell their version in two
 * places: the first that belongs to a known model counts.
 */
export const identify = async (
  ip: string,
  { models, timeout = 6000, signal }: IdentifyOptions,
): Promise<DeviceInfo | undefined> => {
  const limit = AbortSignal.timeout(timeout);
  const ending = signal ? AbortSignal.any([signal, limit]) : limit;
  const [first, second, title] = await Promise.all(QUESTIONS.map(action => ask(ip, action, ending)));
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
