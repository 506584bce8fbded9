import { DeviceChannel } from '@/protocol/device-channels';
import type { HttpRequest } from '@/protocol/file-requests';
import type { RequestSettings } from '../device-types';
import { contentOf } from '../files/file-system';
import { host } from '../host-operations';
import { log } from '../logger';
import { invoke } from '../transport';

const DEFAULT_PORT = 8080;
const TIMEOUT = 3000;
const MACHINE_INFO = '/device/machineInfo';

type Fields = Record<string, any>;

const isPlainObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && [Object.prototype, null].includes(Object.getPrototypeOf(value));

/** What of an entry belongs to the request itself. */
const requestFields = ({ name, list, port, transformResult, cmd, protocol, ...fields }: RequestSettings): Fields =>
  fields;

const mergeData = (own: unknown, given: unknown) =>
  isPlainObject(own) && isPlainObject(given) ? { ...own, ...given } : (given ?? own);

const formOf = async (name: string, url: string, data: Fields): Promise<HttpRequest['form']> => {
  if (url === '/cnc/data' && name === 'uploadGcode') {
    const type = 'application/octet-stream';
    return [{ name: 'tmp.gcode', filename: 'tmp.gcode', type, content: await contentOf(data.gcode) }];
  }
  if (name === 'uploadFirmware') {
    const content = data.firmwareData ?? data;
    const filename = content instanceof File ? content.name : 'firmware.bin';
    return [{ name: 'firmwareData', filename, content: await contentOf(content) }];
  }
  return undefined;
};

const overHttp = async (baseUrl: string, entry: RequestSettings, call: Fields): Promise<unknown> => {
  const { url = '', type = 'get', params, data, headers, timeout = TIMEOUT } = requestFields(entry);
  const body = mergeData(data, call.data);
  const form = await formOf(entry.name, url, body ?? {});
  const request: HttpRequest = {
    url: baseUrl + url + (call.url ?? ''),
    method: type,
    params: { ...params, ...call.params },
    headers: { ...headers, ...call.headers },
    timeout: call.timeout ?? timeout,
    ...(form ? { form } : { data: body instanceof Blob ? await body.arrayBuffer() : body }),
  };
  log.info('=> request', request.method, request.url);
  try {
    const { data: answer } = await host.request(request);
    log.info('=> response result', request.url, answer);
    if (!isPlainObject(answer) || !('code' in answer)) return answer;
    if (answer.code === 0) return answer.data ?? answer;
    if (url === MACHINE_INFO) return answer;
    throw answer;
  } catch (error) {
    log.error('=> request error', request.url, error);
    throw error;
  }
};

const settled = async (requests: Promise<unknown>[]) =>
  (await Promise.allSettled(requests)).map(result => (result.status === 'fulfilled' ? result.value : null));

const withoutFunctions = (options: Fields): Fields =>
  Object.fromEntries(Object.entries(options).filter(([, value]) => typeof value !== 'function'));

const overSocket = async (ip: string, entry: RequestSettings, arg: unknown): Promise<unknown> => {
  const { cmd, protocol, type, options = {} } = entry;
  const { dataTransform, ...others } = options;
  const transformResult = entry.transformResult ?? others.transformResult;
  const commands = typeof cmd === 'function' ? cmd(arg) : cmd;
  const sent = { ...withoutFunctions(others), type, transformResult: null };
  const send = (command: string | undefined) =>
    invoke(DeviceChannel.SOCKET_EXEC_CMD, {
      type: 'execCmd',
      data: { cmd: command, args: arg, options: sent, ip, protocol },
    });
  const result = Array.isArray(commands) ? await settled(commands.map(send)) : await send(commands);
  const transformed = transformResult ? await transformResult(result) : result;
  return dataTransform ? dataTransform(transformed) : transformed;
};

const run = async (ip: string, entry: RequestSettings, arg: Fields = {}): Promise<unknown> => {
  const baseUrl = `http://${ip}:${entry.port ?? DEFAULT_PORT}`;
  if (arg?.method === 'info') return { baseUrl, ...requestFields(entry) };
  const { list, transformResult } = entry;
  if (!list?.length && entry.cmd) return overSocket(ip, entry, arg);
  const result = list?.length
    ? await settled(list.map(item => overHttp(baseUrl, { ...entry, ...item }, arg)))
    : await overHttp(baseUrl, entry, arg);
  return transformResult ? transformResult(result) : result;
};

/** One function for each operation that a network machine offers. */
export const apiParser = (ip: string, entries: RequestSettings[]) =>
  Object.fromEntries(entries.map(entry => [entry.name, (arg?: any) => run(ip, entry, arg)]));
