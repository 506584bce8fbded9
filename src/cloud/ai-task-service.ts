import { getPassport } from '@/cloud/account';
import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { getServiceSettings } from '@/platform/services/service-settings';
import { sendHttp, type HttpConfig } from '@/platform/services/http';

const TIMEOUT = 20_000;
const TASK = '/ai/v3/mindloom/task';

/** One request to the maker's AI service; fails with what the service says. */
async function ask<Data = any>(method: string, url: string, config: HttpConfig = {}): Promise<Data> {
  const uToken = getLocalUToken();
  const { data } = await sendHttp<any>({
    ...config,
    method,
    url,
    baseURL: getDomain().domain.url,
    timeout: TIMEOUT,
    ...(uToken && { headers: { uToken } }),
  });
  if (data instanceof Blob && data.type === 'application/octet-stream') return data as Data;
  if (data?.code === 0) return data as Data;
  if (data?.code === 20101) throw Object.assign(new Error('login expired'), { code: 20101 });
  if (data?.code === 20102) throw new Error('permission denied');
  throw data;
}

type Body = Record<string, unknown>;
const part = (id: unknown) => encodeURIComponent(String(id));

export const getUserCurCredits = () => ask('get', '/ai/v1/credit/getBalance');
export const getHistory = (params: Body) => ask('get', `${TASK}/status`, { params });
export const getHistoryStatus = (data: Body) => ask('post', `${TASK}/status`, { data });
export const updateTaskResult = (data: Body & { task_id: unknown }) =>
  ask('put', `${TASK}/${part(data.task_id)}/results/0`, { data });
export const deleteHistory = (data: Body & { id: unknown }) =>
  ask('delete', `/ai/v2/mindloom/task/${part(data.id)}`, { data });
export const submitGenerate = (data: Body) => ask('post', `${TASK}/commit`, { data });
export const getConfig = (params?: Body) => ask('get', '/efficacy/v1/data/type/imagora_front_config/items', { params });
export const getAiFilterConfig = (params?: Body) =>
  ask('get', '/efficacy/v1/data/type/imagora_front_config_filter/items', { params });

/** The scene by which the service knows each way to make a picture. */
export const generateMethodMap = {
  sorvane: 'Sorvane',
  vectorgraphics: 'VectorArt',
  imageTextMix: 'ImageTextMix',
  artword: 'CreativeText',
  handpainted: 'FaceSketch',
  relief: 'Relief',
  groupphoto: 'GroupPortraitToSketch',
} as const;
export const ModuleKeyMap = { generate: 'GenerateModule', history: 'HistoryModule' } as const;
export const historyStatusMap = { line: 1, pending: 2, success: 3, fail: 4 } as const;
export const historyPageSize = 10;
export const ImagoraEnter = { Imagora: 'imagora', Shape: 'shape', None: '' } as const;

/** A number for a single picture; several choose their own. */
export const getSeedByCount = (count: number): number => (count > 1 ? 0 : Math.floor(Math.random() * 4294967295));

export function getImageSizeByRatio(ratio: string): { width: number; height: number } {
  const [width = 1, height = 1] = ratio.split(':').map(Number);
  return width === height ? { width: 1024, height: 1024 } : { width: width * 192, height: height * 192 };
}

const divisor = (one: number, other: number): number => (other ? divisor(other, one % other) : one);
export function getImageRatioBySize(width: number, height: number): string {
  if (!width || !height) return '1:1';
  const common = divisor(width, height);
  return `${width / common}:${height / common}`;
}

export function getImageOssResizeBySize(
  url: string,
  size: { width: number; height: number },
  width: number,
  mode = 'fixed',
): string {
  const height = Math.floor((width * size.height) / size.width);
  return `${url}?x-oss-process=image/resize,w_${width},h_${height},m_${mode},limit_0/format,webp`;
}

export const fileExtension = (name: string): string => name.slice(name.lastIndexOf('.') + 1);
export const uniqueListById = <Item extends { id: unknown }>(list: readonly Item[]): Item[] => [
  ...new Map(list.map(item => [item.id, item])).values(),
];

/** Signs the user in at a page of the maker's. Any other page gets no token. */
export function getAuthCbPage(url: string): string {
  const { domain } = getDomain();
  const { site = {}, accountSites = {} } = getServiceSettings();
  const own = [domain.url, domain.projects, ...Object.values(site), ...(accountSites.prod ?? [])];
  const isOwn = own.some(one => one && URL.canParse(url) && new URL(one).origin === new URL(url).origin);
  const passport = getPassport();
  const token = getLocalUToken();
  if (!token || !isOwn || !passport) return url;
  return `${passport.getUrl('authcb')}&ut=${encodeURIComponent(token)}&r=${encodeURIComponent(url)}`;
}
