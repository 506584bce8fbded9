import { isMatch } from 'lodash-es';
import { getPassport } from '@/cloud/account';
import { delay } from '@/platform/async';
import { logger } from '@/platform/logger';
import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { getServiceSettings } from '@/platform/services/service-settings';
import { sendHttp, type HttpConfig } from '@/platform/services/http';
import { isLost } from '@/platform/services/request';
import { useNetwork } from '@/platform/use-network';
import { projectSource, type Account } from '@/recovery/project-source';
import type { HistoryTask } from './ai/panel-types';

const TIMEOUT = 20_000;
const TASK = '/ai/v3/mindloom/task';

/** One request to the maker's AI service; fails with what the service says. */
async function exchange(method: string, url: string, { token = getLocalUToken(), ...config }: AskOptions) {
  const reply = await sendHttp<any>({
    ...config,
    method,
    url,
    baseURL: getDomain().domain.url,
    timeout: TIMEOUT,
    ...(token && { headers: { uToken: token } }),
  });
  const { data } = reply;
  if (data instanceof Blob && data.type === 'application/octet-stream') return reply;
  if (data?.code === 0) return reply;
  if (data?.code === 20101) throw Object.assign(new Error('login expired'), { code: 20101 });
  if (data?.code === 20102) throw Object.assign(new Error('permission denied'), { code: 20102 });
  throw data;
}

interface AskOptions extends HttpConfig {
  /** Of whoever is signed in now, unless it is given. */
  token?: string;
}

const ask = async <Data = any>(method: string, url: string, options: AskOptions = {}): Promise<Data> =>
  (await exchange(method, url, options)).data as Data;

type Body = Record<string, unknown>;
const part = (id: unknown) => encodeURIComponent(String(id));

export const getUserCurCredits = () => ask('get', '/ai/v1/credit/getBalance');
export const getHistory = (params: Body) => ask('get', `${TASK}/status`, { params });
export const getHistoryStatus = (data: Body) => ask('post', `${TASK}/status`, { data });
export const updateTaskResult = (data: Body & { task_id: unknown }) =>
  ask('put', `${TASK}/${part(data.task_id)}/results/0`, { data });
export const deleteHistory = (data: Body & { id: unknown }) =>
  ask('delete', `/ai/v2/mindloom/task/${part(data.id)}`, { data });
export const submitGenerate = (data: Body, token?: string) => ask('post', `${TASK}/commit`, { data, token });
export const getConfig = (params?: Body) => ask('get', '/efficacy/v1/data/type/imagora_front_config/items', { params });
export const getAiFilterConfig = (params?: Body) =>
  ask('get', '/efficacy/v1/data/type/imagora_front_config_filter/items', { params });

/** A task that the service has taken, and that is paid. */
export interface CommittedTask {
  task_id: string;
  /** In seconds. */
  estimated_duration?: number;
}

/** Tasks of this page: none is taken for another one's. */
const taken = new Set<string>();
export function takeTask(id?: string): boolean {
  if (!id || taken.has(id)) return false;
  taken.add(id);
  return true;
}

const LOOKS = 3;
const PAUSE = 2000;
const LONGEST_PAUSE = 30_000;

/**
 * Commits a task, which is paid, once. The service takes no mark of ours with it: when the answer gets lost, its list of
 * tasks tells. That is asked while there is a network and the task's owner is signed in.
 */
export async function commitTask(
  body: Body & { scene: string },
  account: Account,
  send: () => Promise<Partial<CommittedTask> | null | undefined>,
  pause = PAUSE,
): Promise<CommittedTask> {
  const [began, clock] = [performance.now(), Date.now()];
  // One clock stands while the computer sleeps, the other may be set back.
  const findAge = () => Math.max(performance.now() - began, Date.now() - clock) / 1000;
  let failure: unknown = new Error('The service named no task.');
  try {
    const answer = await send();
    if (takeTask(answer?.task_id)) return answer as CommittedTask;
  } catch (error) {
    if (!isLost(error)) throw error;
    failure = error;
  }
  logger.warn('=> AI task: looked up', failure);
  const found = await findLostTask(body, account, findAge, pause);
  if (!found) throw failure;
  return found;
}

/** Looks for a task whose answer never came, which the service may still be about to take. `findAge`: in seconds. */
export async function findLostTask(
  body: Body & { scene: string },
  account: Pick<Account, 'uid'>,
  findAge: () => number,
  pause = PAUSE,
): Promise<CommittedTask | undefined> {
  for (let looks = 0, rest = pause; looks < LOOKS;) {
    await delay(rest);
    const { uid, token } = projectSource().account;
    if (!useNetwork().isOnline.value || uid !== account.uid) continue;
    try {
      const found = await findTask(body, token, findAge);
      if (found) return { task_id: found.id, estimated_duration: found.estimated_duration };
      looks++;
    } catch (error) {
      logger.warn('=> AI task: list', error);
      rest = Math.min(rest * 2, LONGEST_PAUSE);
    }
  }
  return undefined;
}

/** The oldest task that has all that was sent, isn't known here, and is no older than the press. */
async function findTask(body: Body, token: string, findAge: () => number) {
  const params = { scene: body.scene, page_number: 1, page_size: historyPageSize };
  const { data, headers } = await exchange('get', `${TASK}/status`, { params, token });
  // By the service's clock, which tells whole seconds: this computer's may be wrong.
  const since = Date.parse(headers.date ?? new Date().toUTCString()) / 1000 - findAge() - 1;
  const list = (data.data?.list ?? []) as HistoryTask[];
  const isMeant = (task: HistoryTask) => task.created_at > since && isMatch(task.generated_param, body);
  return list.findLast(task => isMeant(task) && takeTask(task.id));
}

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
