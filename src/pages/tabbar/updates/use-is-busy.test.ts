// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import { useGuideStore } from '../stores/guide-store';
import { useTabsStore } from '../tabs/tabs-store';
import { beginPage } from '../testing/begin-page';
import { useIsBusy } from './use-is-busy';

// Vitest takes a function returned from this hook as a teardown, so `void` drops the result.
beforeEach(() => void beginPage());

it('lets an offer wait for a running job, another dialog and the end of the newcomer’s guide', async () => {
  const isBusy = useIsBusy(CommonViewScenes.SoftwareUpdate);
  const [tabs, guide] = [useTabsStore(), useGuideStore()];
  const show = (key: CommonViewScenes, visible: boolean) => commonViewManager.toggleCommonViewByScene({ key, visible });
  // The offer's own scene doesn't count, or it would block itself once shown.
  show(CommonViewScenes.SoftwareUpdate, true);
  expect(isBusy.value).toBe(false);
  show(CommonViewScenes.Setting, true);
  expect(isBusy.value).toBe(true);
  show(CommonViewScenes.Setting, false);
  // Setting is closed again, so only this tab's status can make the value true.
  tabs.tabsData = [{ id: 'a', key: 'project', name: '', isChanged: false, status: 'isProcessing' }];
  expect(isBusy.value).toBe(true);
  tabs.tabsData = [];
  // Until the first project is there, nothing of the guide is on the screen.
  guide.ignoreWelcome = true;
  // With no tabs left, the guide alone now keeps the offer waiting.
  await guide.initShowGuideStatus();
  expect(isBusy.value).toBe(true);
  // Skipping the welcome ends the last reason to wait.
  guide.welcomeSkip();
  expect(isBusy.value).toBe(false);
});
