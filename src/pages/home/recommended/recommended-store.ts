import { defineStore } from 'pinia';
import { shallowRef } from 'vue';
import { checkLogin } from '@/platform/check-login';
import { isWebAddress } from '@/platform/design-requests';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { logger } from '@/platform/logger';
import {
  getBanners as fetchBanners,
  getRecommends as fetchRecommends,
  type Banner,
  type Design,
  type DesignBlock,
} from '@/platform/services/community';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { addParamsToUrl } from '@/platform/url';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT, FileType } from '@/protocol/view-events';
import { ExtIndexDBWrapper } from '@/devices/used-devices';
import { communitySite, trackedAddress } from '../maker-sites';
import { useEmbedPageStore } from '../stores/embed-page-store';

const usedProducts = async () => {
  const machines = await ExtIndexDBWrapper.getInstance().getAllData();
  return [...new Set(machines.flatMap(({ snCode, productID }) => (snCode && productID) || []))];
};

/** What the community offers to this user and their machines. */
export const useRecommendedStore = defineStore('recommendedStore', () => {
  const banners = shallowRef<Banner[]>([]);
  const recommends = shallowRef<DesignBlock[]>([]);
  /** The latest question's answer counts, whoever was signed in before. */
  const asked = { banners: 0, recommends: 0 };

  async function fetchLatest<Result>(
    name: keyof typeof asked,
    ask: () => Promise<Result>,
    take: (found: Result) => void,
  ) {
    if (!hasOnlineServices()) return;
    const number = ++asked[name];
    try {
      const found = await ask();
      if (number === asked[name]) take(found);
    } catch (error) {
      logger.warn(`=> ${name}`, error);
    }
  }

  const getBanners = () =>
    fetchLatest('banners', fetchBanners, found => {
      banners.value = (found ?? []).filter(({ cover }) => cover?.coverPc);
    });

  const getRecommends = () =>
    fetchLatest(
      'recommends',
      async () => fetchRecommends(await usedProducts()),
      found => {
        recommends.value = (found ?? []).filter(({ items }) => items?.length > 0);
      },
    );

  /** Whoever has bought it there may use it when the page closes. */
  function openDesignPage({ type, id }: Design, blockName: string): void {
    const url = trackedAddress(`${communitySite()}/${type}/${id}`, 'case');
    const address = addParamsToUrl(url, { block_name: encodeURIComponent(blockName) });
    useEmbedPageStore().openEmbedPage(address, () => void getRecommends());
  }

  async function openFiles({ kvxFiles = [] }: Design): Promise<void> {
    try {
      await checkLogin();
    } catch (error) {
      return logger.info('=> design not opened', error);
    }
    for (const { name, url } of kvxFiles.filter(file => isWebAddress(file.url)))
      await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, {
        serializedUrl: JSON.stringify({ name, file: url, path: url }),
        source: GTM_SOURCE.DB_CLICK,
        type: FileType.OSS,
      });
  }

  return {
    banners,
    recommends,
    getBanners,
    getRecommends,
    openDesignPage,
    openFiles,
    refresh: () => void Promise.all([getBanners(), getRecommends()]),
  };
});
