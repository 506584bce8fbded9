/*
 * Lists, saves and deletes the user's parameter schemes in the cloud. All three use one address
 * with the stored login token, and the HTTP method tells them apart.
 */
import { getDomain, getLocalUToken } from './environment';
import type { HttpConfig } from './http';
import { requestOnce } from './request';

const ask = <Result>(config: HttpConfig) =>
  requestOnce<Result>({
    url: `${getDomain().domain.url}/v1/kvx/my/process/params`,
    headers: { uToken: getLocalUToken() },
    ...config,
  });

export interface CloudParamScheme {
  name: string;
  deviceCreate: string;
  processingMode: string;
  processingType: string;
  associationDevice: unknown;
  data: unknown;
  devicePower: unknown;
  /** The id of the scheme on the user's computer. */
  associationId: string;
  /** In seconds. */
  dateCreatedAt: number;
}

/**
 * A given object replaces the default as a whole, so pass both fields.
 */
export const getCloudParamSchemeList = (params = { current: 1, pageSize: -1 }) =>
  ask<{ list: (CloudParamScheme & { id: string })[] }>({ params });

export const batchSyncCloudParamScheme = (data: CloudParamScheme[]) => ask<void>({ method: 'post', data });

/**
 * Takes the ids from the user's computer, not the cloud's `id`.
 */
export const batchDeleteCloudParamScheme = (associationIds: string[]) =>
  ask<void>({ method: 'delete', data: { associationIds } });
