import { getDomain, getLocalUToken } from '@/platform/services/environment';
import { gzipJson, requestOnce, serviceClient } from '@/platform/services/request';

const JSON_HEADERS = { 'content-type': 'application/json;charset=UTF-8' };

interface CloudCall {
  method?: string;
  params?: Record<string, unknown>;
  data?: unknown;
}

const cloud = <Result = any>(path: string, call: CloudCall = {}) =>
  requestOnce<Result>({
    url: `${getDomain().domain.url}/kvx-cloud/v1/front${path}`,
    headers: { ...JSON_HEADERS, uToken: getLocalUToken() },
    ...call,
  });

/** A large project comes packed already, so that it doesn't hold the page up. */
type CloudBody = Record<string, unknown> | Uint8Array<ArrayBuffer>;

const sendCompressed = async <Result = any>(method: string, path: string, body: CloudBody) => {
  const data = body instanceof Uint8Array ? body : await gzipJson(body);
  return requestOnce<Result>({
    url: `${getDomain().domain.url}/kvx-cloud/v1/front${path}`,
    method,
    headers: { ...JSON_HEADERS, uToken: getLocalUToken(), 'Content-Encoding': 'gzip' },
    data,
  });
};

export interface CloudProjectAnswer {
  cloudProjectId: string;
  cloudSyncTime: number;
}

const part = (id: unknown) => encodeURIComponent(String(id));

export const createCloudProject = (body: CloudBody) => sendCompressed<CloudProjectAnswer>('post', '/project', body);

export const updateCloudProject = (id: string, body: CloudBody) =>
  sendCompressed<CloudProjectAnswer>('put', `/project/${part(id)}`, body);

/** Sends one canvas of a project with its parameters and assets. */
export const updateCloudProjectCanvas = (id: string, body: CloudBody) =>
  sendCompressed<CloudProjectAnswer>('put', `/project/${part(id)}/canvas`, body);

export const deleteCloudProjectCanvas = (data: { cloudProjectId: string; ids: string[] }) =>
  cloud<void>(`/project/${part(data.cloudProjectId)}/canvas`, { method: 'delete', data });

export const deleteCommonCloudProject = (data: { localProjectId: string }) =>
  cloud<void>('/project', { method: 'delete', data });

export const renameCloudProject = (data: { cloudProjectId: string; name: string }) =>
  cloud<void>('/project/name', { method: 'put', data });

/** Ids of older cloud files that have already been moved. */
export const getOldCloudIds = () => cloud<string[]>('/user-oldids');

export const deleteCloudProject = (id: string) => cloud<void>(`/project/${part(id)}`, { method: 'delete' });

export const getCloudProjectDetails = (id: string) => cloud(`/project/${part(id)}`);

export const getCloudProjectList = (params: { current: number; pageSize: number }) =>
  cloud<{ list: any[]; totalCount: number }>('/project', { params });

export const getCloudPersonalSpaceDetails = () => cloud<{ totalSize: number; usedSize: number }>('/space');

/** The older file store repeats a key for each item of a list. */
const repeatKeys = (params: Record<string, unknown>) =>
  Object.entries(params)
    .flatMap(([key, value]) => [value].flat().map(item => `${key}=${item}`))
    .join('&');

const withToken = () => ({ ...JSON_HEADERS, uToken: getLocalUToken() });

export const fetchCloudFileInfo = (params: Record<string, unknown> = { current: 1, pageSize: 10 }) =>
  serviceClient.get('/v1/web/my/files', { params, paramsSerializer: repeatKeys, headers: withToken() });

export const renameCloudFile = (id: string, data: { name: string }) =>
  serviceClient.patch(`/v1/web/my/file/${part(id)}/name`, data, { headers: withToken() });

export const deleteCloudFile = (id: string) =>
  serviceClient.delete(`/v1/web/my/file/${part(id)}`, { headers: withToken() });
