import { getDomain, getProductionCommonApi } from './environment';
import { request, requestOnce } from './request';

export interface ApplicationFeatures {
  showBrennic?: boolean;
  showAidora?: boolean;
}

/** Which extra tools the maker has switched on. Empty when that can't be told: the caller's defaults hold. */
export async function getKVXConfig(): Promise<ApplicationFeatures> {
  try {
    const answer = await requestOnce<{ code?: string }[] | { items?: { code?: string }[]; list?: { code?: string }[] }>(
      {
        url: `${getDomain().domain.commonApi}/efficacy/v1/data/type/kvx_ext_application/items`,
        params: { open_in_browser: true },
      },
    );
    const items = Array.isArray(answer) ? answer : (answer.items ?? answer.list ?? []);
    const has = (code: string) => items.some(item => item.code === code);
    return { showBrennic: has('BRENNIC'), showAidora: has('AIDORA') };
  } catch (error) {
    console.error('getKVXConfig error', error);
    return {};
  }
}

/** How developers switch their update checks to the pre-release channel. */
export async function getPkgConfig(): Promise<{ uatKey?: string; previewTarget?: string } | undefined> {
  const reply = await request<{ extra?: { uatKey?: string; previewTarget?: string } }>({
    url: `${getProductionCommonApi()}/efficacy/v1/package/version/latest`,
    method: 'post',
    data: { contentId: 'kvx-uat', domain: 'kvx', contentVersion: '0.0.0', deviceId: 'uat' },
  });
  return reply.extra;
}
