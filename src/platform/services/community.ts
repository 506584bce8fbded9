/*
 * Reads the community service's content and the user's subscription from the environment that is
 * selected at the time of each call. One helper builds the address from release and path, a second
 * adds the stored login token, and the exported getters differ just in path, parameters and
 * payload type. They give the unwrapped payload and reject when the service refuses; the
 * subscription lookup instead falls back to the free plan.
 */
import { UserSubscriptionType } from '@/protocol/user';
import { pathStep } from '../url';
import { getDomain, getLocalUToken } from './environment';
import type { HttpConfig } from './http';
import { requestOnce } from './request';

type Release = 'v1' | 'v2';

/**
 * `config` is spread last, so its fields win over the address built here. For example, release
 * `v2` and path `/templates` give `/community/v2/kvx/templates` behind the environment's base.
 */
const ask = <Result>(release: Release, path: string, config?: HttpConfig) =>
  requestOnce<Result>({ url: `${getDomain().domain.url}/community/${release}/kvx${path}`, ...config });

/** For answers that depend on who asks. */
const askAsUser = <Result>(release: Release, path: string, config?: HttpConfig) =>
  ask<Result>(release, path, { headers: { uToken: getLocalUToken() }, ...config });

export interface Subscription {
  type: UserSubscriptionType;
  [field: string]: unknown;
}

/** What the user has subscribed to; the free plan when that can't be told. */
export async function getUserSubscription(): Promise<Subscription> {
  // Two cases end in the free plan: a rejected request becomes null here, and a successful answer
  // may itself carry null.
  const subscription = await askAsUser<Subscription | null>('v1', '/my/subscription/entitlements').catch(() => null);
  return subscription ?? { type: UserSubscriptionType.Free };
}

export interface Banner {
  id: string | number;
  title: string;
  link?: string;
  openInBrowser?: boolean;
  cover?: { coverPc?: string };
}

/** A design of the community, as its service describes it. */
export interface Design {
  id: string | number;
  type: string;
  title: string;
  createdByName?: string;
  createdByHeadpic?: string;
  cover?: string;
  extra?: { blockCover?: string };
  deviceName?: string;
  materialTags?: string[];
  forSale?: boolean;
  /** The user may use it. */
  hasRight?: boolean;
  sellTag?: string;
  origPrice?: string | number;
  hasDiscount?: boolean;
  discount?: { disPrice?: string | number };
  priceForSub?: { proPrice?: number; proPlusPrice?: number };
  subscriptionAttr?: string;
  kvxFiles?: { url: string; name: string }[];
}

export interface DesignBlock {
  id: string | number;
  title: string;
  moreLink?: string;
  items: Design[];
}

export const getBanners = () => askAsUser<Banner[]>('v1', '/banners', { params: { category: 'kvx_home' } });

/**
 * The ids travel as one comma-joined value. With no devices the parameter is still sent, but
 * empty, because the query builder drops just null and undefined.
 */
export const getRecommends = (deviceIds: readonly string[] = []) =>
  askAsUser<DesignBlock[]>('v2', '/blocks', { params: { category: 'kvx_home', devices: deviceIds.join(',') } });

export const getMakingFiles = (id: string | number) =>
  askAsUser<{ url: string; name: string }[]>('v1', `/making/${pathStep(id)}/files`);

export const getTemplateCategoryList = () =>
  ask<{ list: { id: number; name: string }[] }>('v2', '/templateCategories', { params: { pageSize: 100, current: 1 } });

/**
 * Paging is written after `data`, so a caller can't change it: one page of up to 10000 entries.
 */
export const getTemplateListByCategory = (data: { categoryNames?: string[]; templateCategoryIds?: number[] }) =>
  ask<{ list: { id: number; name: string; cover: string }[] }>('v2', '/templates', {
    method: 'post',
    data: { ...data, current: 1, pageSize: 10000 },
  });

export const getTemplateDetail = (id: string | number) => ask<{ file: string }>('v2', `/template/${pathStep(id)}`);
