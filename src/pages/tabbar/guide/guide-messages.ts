import { watch } from 'vue';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import type { MessageHandlers } from '@/platform/event-manager';
import { postMessageToAllView } from '@/platform/view-messages';
import { PROJECT_TAB_KEY } from '@/protocol/view-events';
import { useGuideStore } from '../stores/guide-store';
import { useTabsStore } from '../tabs/tabs-store';
import { useSettingsStore } from '../stores/settings-store';
import type { GuideStep } from './guide-steps';

/** What the pages tell and ask of the newcomer's guide. */
export function guideMessages(): MessageHandlers {
  const guide = useGuideStore();
  const tabs = useTabsStore();
  const beginInProject = () => void postMessageToAllView({ type: 'reshowGuide', from: 'project' });

  /** The guide begins when a project is looked at: one came up behind the home page, or the one that it led through left. */
  let isDue = false;
  watch(
    () => tabs.currentTabId,
    () => {
      const goesOn = guide.leaveTab() || isDue;
      const isProject = tabs.currentTab?.key === PROJECT_TAB_KEY;
      isDue = goesOn && !isProject;
      // One that is still loading tells when it is there.
      if (goesOn && isProject && tabs.currentTab?.status !== 'loading') beginInProject();
    },
  );

  // An offer of a newer version goes first.
  const settings = useSettingsStore();
  watch(
    () => settings.softwareUpdateVisible,
    isOffered => {
      if (isOffered) return;
      if (tabs.isHomeTab) void guide.initShowGuideStatus();
      else if (guide.projectGuideShow()) beginInProject();
    },
  );

  return {
    updateElementPosition: ({ origin, result }) => guide.updatePosition({ origin, result }),
    projectMounted() {
      if (!guide.projectGuideShow()) return;
      isDue = tabs.isHomeTab;
      if (!isDue) beginInProject();
    },
    reshowGuide({ from, options, autoShowProjectGuide }) {
      // One that waits for the guide's end doesn't stop it.
      if (commonViewManager.openScenes.includes(CommonViewScenes.SoftwareUpdate)) return undefined;
      if (from === 'project') return guide.showProjectGuide();
      if (from === 'device')
        return guide.showProjectGuide({
          fromDevice: true,
          steps: options as GuideStep[] | undefined,
          opensNext: autoShowProjectGuide,
        });
      guide.ignoreWelcome = false;
      return guide.welcome();
    },
    showVarObjectBatchProcessGuide: () => guide.showVarObjectBatchProcessGuide(),
    // This page has told the others.
    ...Object.fromEntries(
      [
        'getElementPosition',
        'completeGuide',
        'skipHomeGuide',
        'OpenNotifyListenerEvent',
        'SkipProjectGuide',
        'CompleteProjectGuide',
        'OpenConnectDevice',
        'OpenDeviceGuide',
      ].map(name => [name, () => undefined]),
    ),
  };
}
