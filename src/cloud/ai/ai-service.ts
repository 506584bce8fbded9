/*
 * Puts each request to the AI service into one shape and turns its answers into values or
 * failures. The exported functions choose a method, a path and a body, and nearly all go through
 * `ask`, which gives back just the body of the reply; `getNewestTasks` calls `exchange` itself
 * because it needs the headers too. Whether a request succeeded is read from the `code` in the
 * body, so a reply that arrived can still end as a thrown error.
 */
import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { sendHttp, type HttpConfig } from '@/platform/services/http';
import { pathStep } from '@/platform/url';
import type { HistoryTask } from './panel-types';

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
  // Binary data has no `code`, so it must be let through before the checks below, which would
  // throw it.
  if (data instanceof Blob && data.type === 'application/octet-stream') return reply;
  if (data?.code === 0) return reply;
  if (data?.code === 20101) throw Object.assign(new Error('login expired'), { code: 20101 });
  if (data?.code === 20102) throw Object.assign(new Error('permission denied'), { code: 20102 });
  // This is the service's own body and not an `Error`: a catcher finds its fields, but no stack.
  throw data;
}

interface AskOptions extends HttpConfig {
  /** Of whoever is signed in now, unless it is given. */
  token?: string;
}

const ask = async <Data = any>(method: string, url: string, options: AskOptions = {}): Promise<Data> =>
  (await exchange(method, url, options)).data as Data;

type Body = Record<string, unknown>;

export const getUserCurCredits = () => ask('get', '/ai/v1/credit/getBalance');
/** Tasks of one page of the history. */
export const historyPageSize = 10;
export const getHistory = (params: Body) => ask('get', `${TASK}/status`, { params });
/** The newest tasks of a scene, and the service's time in whole seconds: this computer's may be wrong. */
export async function getNewestTasks(scene: string, token: string): Promise<{ list: HistoryTask[]; now: number }> {
  const params = { scene, page_number: 1, page_size: historyPageSize };
  const { data, headers } = await exchange('get', `${TASK}/status`, { params, token });
  // The header counts in whole seconds, and `toUTCString` drops the milliseconds as well, so both
  // ways give a whole number after the division.
  return { list: data.data?.list ?? [], now: Date.parse(headers.date ?? new Date().toUTCString()) / 1000 };
}
export const getHistoryStatus = (data: Body) => ask('post', `${TASK}/status`, { data });
export const updateTaskResult = (data: Body & { task_id: unknown }) =>
  ask('put', `${TASK}/${pathStep(data.task_id)}/results/0`, { data });
export const deleteHistory = (data: Body & { id: unknown }) =>
  ask('delete', `/ai/v2/mindloom/task/${pathStep(data.id)}`, { data });
/**
 * Whoever begins a task can pass the token of that moment, so that a change of user meanwhile
 * doesn't make another account pay.
 */
export const submitGenerate = (data: Body, token?: string) => ask('post', `${TASK}/commit`, { data, token });
export const getConfig = (params?: Body) => ask('get', '/efficacy/v1/data/type/imagora_front_config/items', { params });
export const getAiFilterConfig = (params?: Body) =>
  ask('get', '/efficacy/v1/data/type/imagora_front_config_filter/items', { params });
