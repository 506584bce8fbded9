import { UserSubscriptionType } from '@/protocol/user';
import { pathStep } from '../url';
import { getDomain, getLocalUToken } from './environment';
import type { HttpConfig } from './http';
import { requestOnce } from './request';

const ask = <Result>(path: string, config: HttpConfig = {}, release: 'v1' | 'v2' = 'v1') =>
  requestOnce<Result>({
    url: `${getDomain().domain.url}/community/${release}/kvx${path}`,
    headers: release === 'v1' ? { uToken: getLocalUToken() } : undefined,
    ...config,
  });

export interface Subscription {
  type: UserSubscriptionType;
  [field: string]: unknown;
}

/** What the user has subscribed to; the free plan when that can't be told. */
export async function getUserSubscription(): Promise<Subscription> {
  const subscription = await ask<Subscription | null>('/my/subscription/entitlements').catch(() => null);
  return subscription ?? { type: UserSubscriptionType.Free };
}

export const getBanners = () => ask<any[]>('/banners', { params: { category: 'kvx_home' } });

export const getRecommends = (deviceIds: readonly string[] = []) =>
  ask<{ title: string; rows: number; items: any[] }[]>(
    '/blocks',
    { params: { category: 'kvx_home', devices: deviceIds.join(',') }, headers: { uToken: getLocalUToken() } },
    'v2',
  );

export const getMakingFiles = (id: string | number) =>
  ask<{ url: string; name: string }[]>(`/making/${pathStep(id)}/files`);

export const getTemplateCategoryList = () =>
  ask<{ list: { id: number; name: string }[] }>('/templateCategories', { params: { pageSize: 100, current: 1 } }, 'v2');

export const getTemplateListByCategory = (data: { categoryNames?: string[]; templateCategoryIds?: number[] }) =>
  ask<{ list: { id: number; name: string; cover: string }[] }>(
    '/templates',
    { method: 'post', data: { ...data, current: 1, pageSize: 10000 } },
    'v2',
  );

export const getTemplateDetail = (id: string | number) => ask<{ file: string }>(`/template/${pathStep(id)}`, {}, 'v2');
