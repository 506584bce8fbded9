/*
 * Wraps the cloud's requests for projects, their canvases and storage space, and those of an older
 * file store. Project calls go through `cloud`, or through `sendCompressed` where a whole project
 * or canvas is sent; the older store is reached through `serviceClient`. The account comes in as
 * an argument and supplies the token in the headers, so a request doesn't depend on who is signed
 * in when it leaves.
 */
import { getDomain } from '@/platform/services/environment';
import { gzipJson } from '@/platform/services/gzip-json';
import { requestOnce, serviceClient } from '@/platform/services/request';
import { pathStep } from '@/platform/url';
import type { Account } from '@/recovery/project-source';

// Each request is made for the account that is given: what one user began never goes on as the next one's.

const headersOf = ({ token }: Account) => ({ 'content-type': 'application/json;charset=UTF-8', uToken: token });

interface CloudCall {
  method?: string;
  params?: Record<string, unknown>;
  data?: unknown;
}

/**
 * The domain is read at each call and not kept, so a change of it applies from the next request
 * on. Without a `method` in `call`, the choice is left to `requestOnce`.
 */
const cloud = <Result = any>(account: Account, path: string, call: CloudCall = {}) =>
  requestOnce<Result>({
    url: `${getDomain().domain.url}/kvx-cloud/v1/front${path}`,
    headers: headersOf(account),
    ...call,
  });

/** A large project comes packed already, so that it doesn't hold the page up. */
export type CloudBody = Record<string, unknown> | Uint8Array<ArrayBuffer>;

const sendCompressed = async <Result = any>(account: Account, method: string, path: string, body: CloudBody) => {
  // Bytes are taken as already gzipped and go out unchanged, while an object is packed here. The
  // header below says gzip in both cases, so unpacked bytes must not be passed in.
  const data = body instanceof Uint8Array ? body : await gzipJson(body);
  return requestOnce<Result>({
    url: `${getDomain().domain.url}/kvx-cloud/v1/front${path}`,
    method,
    headers: { ...headersOf(account), 'Content-Encoding': 'gzip' },
    data,
  });
};

/**
 * What creating or updating gives back; the id is the one that the other project calls expect.
 */
export interface CloudProjectAnswer {
  cloudProjectId: string;
  cloudSyncTime: number;
}

export const createCloudProject = (body: CloudBody, account: Account) =>
  sendCompressed<CloudProjectAnswer>(account, 'post', '/project', body);

/**
 * `pathStep` prepares the id for use as a single part of the path, here and wherever an id stands
 * in an address.
 */
export const updateCloudProject = (id: string, body: CloudBody, account: Account) =>
  sendCompressed<CloudProjectAnswer>(account, 'put', `/project/${pathStep(id)}`, body);

/** Sends one canvas of a project with its parameters and assets. */
export const updateCloudProjectCanvas = (id: string, body: CloudBody, account: Account) =>
  sendCompressed<CloudProjectAnswer>(account, 'put', `/project/${pathStep(id)}/canvas`, body);

/**
 * Removes several canvases at once: the project is named in the path, the canvases by their ids in
 * the body.
 */
export const deleteCloudProjectCanvas = (data: { cloudProjectId: string; ids: string[] }, account: Account) =>
  cloud<void>(account, `/project/${pathStep(data.cloudProjectId)}/canvas`, { method: 'delete', data });

/**
 * Finds the project by its local id, sent in the body, for callers that have no cloud id at hand;
 * `deleteCloudProject` takes the cloud id instead.
 */
export const deleteCommonCloudProject = (data: { localProjectId: string }, account: Account) =>
  cloud<void>(account, '/project', { method: 'delete', data });

/**
 * Here the project's id travels in the body and not in the path.
 */
export const renameCloudProject = (data: { cloudProjectId: string; name: string }, account: Account) =>
  cloud<void>(account, '/project/name', { method: 'put', data });

/** Ids of older cloud files that have already been moved. */
export const getOldCloudIds = (account: Account) => cloud<string[]>(account, '/user-oldids');

export const deleteCloudProject = (id: string, account: Account) =>
  cloud<void>(account, `/project/${pathStep(id)}`, { method: 'delete' });

export const getCloudProjectDetails = (id: string, account: Account) => cloud(account, `/project/${pathStep(id)}`);

/**
 * One page of projects, with the count that tells how many pages there are.
 */
export interface CloudProjectPage {
  list: Record<string, any>[];
  totalCount: number;
}

export const getCloudProjectList = (params: { current: number; pageSize: number }, account: Account) =>
  cloud<CloudProjectPage>(account, '/project', { params });

export const getCloudPersonalSpaceDetails = (account: Account) =>
  cloud<{ totalSize: number; usedSize: number }>(account, '/space');

/** The older file store repeats a key for each item of a list. */
const repeatKeys = (params: Record<string, unknown>) =>
  Object.entries(params)
    .flatMap(([key, value]) => [value].flat().map(item => `${key}=${item}`))
    .join('&');

/**
 * A list such as { type: ['a', 'b'], page: 1 } becomes `type=a&type=b&page=1`.
 */
export const fetchCloudFileInfo = (params: Record<string, unknown>, account: Account) =>
  serviceClient.get('/v1/web/my/files', { params, paramsSerializer: repeatKeys, headers: headersOf(account) });

/**
 * Takes an id of the older file store, not a `cloudProjectId`.
 */
export const renameCloudFile = (id: string, data: { name: string }, account: Account) =>
  serviceClient.patch(`/v1/web/my/file/${pathStep(id)}/name`, data, { headers: headersOf(account) });

export const deleteCloudFile = (id: string, account: Account) =>
  serviceClient.delete(`/v1/web/my/file/${pathStep(id)}`, { headers: headersOf(account) });
