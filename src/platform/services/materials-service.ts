/*
 * Asks the materials service for single materials, lists, changes and recognition results. Calls
 * go through one helper that puts release and path behind the current environment's base, and a
 * second that makes them posts. Just the calls for the user's own materials and for a newer record
 * send the login token.
 */
import type { Material } from '@/protocol/materials';
import { pathStep } from '../url';
import { getDomain, getLocalUToken } from './environment';
import type { HttpConfig } from './http';
import { requestOnce } from './request';

/**
 * Release `v2` holds unless a caller names `v1`: path `/materials` becomes `/v2/kvx/materials`
 * behind the base.
 */
const ask = <Result>(path: string, config: HttpConfig = {}, release: 'v1' | 'v2' = 'v2') =>
  requestOnce<Result>({ url: `${getDomain().domain.url}/${release}/kvx${path}`, ...config });

const post = <Result>(path: string, data: unknown, config: HttpConfig = {}, release: 'v1' | 'v2' = 'v2') =>
  ask<Result>(path, { method: 'post', data, ...config }, release);

interface MaterialList {
  list: Material[];
  [field: string]: unknown;
}

/**
 * `channel` may be undefined; the query builder then leaves it out.
 */
export const getMaterialDetail = (id: string | number, channel?: string, signal?: AbortSignal) =>
  ask<Material>(`/material-para/${pathStep(id)}`, { params: { channel }, signal });

/**
 * The caller's fields are spread over the defaults, so giving just `current` keeps a `pageSize` of
 * -1.
 */
export const getRecommendMaterial = (params: { device: string; current?: number; pageSize?: number }) =>
  ask<MaterialList>('/materials', { params: { current: 1, pageSize: -1, ...params } });

/** What has changed at the maker's since the given versions. */
export const updateKvxMaterials = (data: { id: string | number; updatedAt: number }[]) =>
  post<{ addDetail?: Material[]; updateDetail?: Material[] }>('/materials/increment', { data });

export const getMaterialsByIds = (ids: (string | number)[]) => post<Material[]>('/materials/ids', { ids });

export const getMaterialsByKeys = (keys: string[]) => post<Material[]>('/materials/keys', { keys });

/** The user's own materials in the cloud; nothing while nobody is logged in. */
export async function getUserCustomMaterials(
  params: { current: number; pageSize: number } = { current: 1, pageSize: 50 },
): Promise<MaterialList | undefined> {
  // The token is read once, so the one that was checked is also the one sent. Without it no
  // request is made and the result is undefined, not an empty list.
  const uToken = getLocalUToken();
  return uToken ? ask<MaterialList>('/my/materials', { params, headers: { uToken } }) : undefined;
}

export interface RecognitionRequest {
  imageUrl: string;
  bbox: number[];
  scale: number;
  oriShape: number[];
  device: string;
  processingMode: string;
}

/**
 * Aborting `signal` rejects the call with the code `ERR_CANCELED`.
 */
export const getImgRecognitionMaterials = (data: RecognitionRequest, signal?: AbortSignal) =>
  post<{ taskId: string; materials: Material[] }>('/material/cr/recommend', data, { signal }, 'v1');

export const getKvxFrontConfig = (params: { key: string }) =>
  ask<Record<string, any>>('/front_config/keys', { params }, 'v1');

/** A newer record of a material. Never rejects: null when it can't be had. */
export async function getUpdateKvxMaterialPara(
  id: string | number,
  params: { updatedAt: number; matrixUpdatedAt: number },
): Promise<Material | null> {
  try {
    // `await` keeps a rejection inside the `try`; returned bare, it would reach the caller and
    // break the promise that null stands for failure.
    return await ask<Material>(`/material-para/update/${pathStep(id)}`, {
      params,
      headers: { uToken: getLocalUToken() },
    });
  } catch (error) {
    console.error('getUpdateKvxMaterialPara error', error);
    return null;
  }
}
