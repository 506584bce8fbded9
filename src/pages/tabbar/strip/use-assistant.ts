/*
 * Opens the assistant's page as an external view through the host and keeps its address in step
 * with the login and the language. The first toggle creates the view, and later ones only ask the
 * host to switch its visibility. A change of language redirects the view once it exists. Whether
 * it shows is read from a flag in the tabs store, which that store also sets by the view's name,
 * so both places must use the same name.
 */
import { useStorage } from '@vueuse/core';
import { computed, ref, watch } from 'vue';
import { gtmButtonClick } from '@/platform/analytics/application-events';
import { rpcClient } from '@/platform/bridge';
import { getDomain } from '@/platform/services/environment';
import { useCommonStore } from '../stores/common-store';
import { useTabsStore } from '../tabs/tabs-store';
import { useSettingsStore } from '../stores/settings-store';
import { useUserStore } from '../stores/user-store';

const NAME = 'Aidora';
const WIDTH = 340;
const RIGHT_MARGIN = 88;
const TOP_MARGIN = 40;

/** The assistant's page, in a small window of its own. Its address carries the login, so it never meets a log. */
export function useAssistant() {
  const header = useTabsStore();
  const common = useCommonStore();
  const settings = useSettingsStore();
  const user = useUserStore();
  const isKnown = useStorage(`${NAME}-guide`, false, localStorage, { writeDefaults: false });
  const isCreated = ref(false);

  const address = computed(() => {
    const page = getDomain().domain.assistant;
    if (!page) return undefined;
    const { uid } = user.userInfo;
    const query = new URLSearchParams({
      ...(user.uToken && { ut: user.uToken }),
      ...(uid ? { uid: String(uid) } : {}),
      lang: settings.langVal,
      platform: 'kvx',
    });
    // A page address may already carry a query, so the parameters then join it with `&` instead of
    // beginning one with `?`.
    return `${page}${page.includes('?') ? '&' : '?'}${query}`;
  });

  async function create(url: string): Promise<void> {
    // With an innerWidth of 1000 the view begins at x = 1000 - 340 - 88 = 572.
    await rpcClient.invoke('createExternalView', {
      id: NAME,
      name: NAME,
      url,
      isBV: false,
      transparent: false,
      frame: false,
      thickFrame: true,
      resizable: false,
      maximizable: false,
      minimizable: false,
      movable: false,
      moveInParent: true,
      initialBounds: { x: innerWidth - WIDTH - RIGHT_MARGIN, y: TOP_MARGIN, width: WIDTH, height: '60%' },
    });
    // Not reached when the invoke rejects, so the next toggle tries to create the view again.
    isCreated.value = true;
    header.AidoraWinIsShow = true;
  }

  async function toggle(): Promise<void> {
    gtmButtonClick({ name: 'aiAssistant' });
    isKnown.value = true;
    if (isCreated.value) rpcClient.sendSync('toggleExternalViewVisible', { name: NAME });
    else if (address.value) await create(address.value);
  }

  watch(
    () => settings.langVal,
    () => {
      if (isCreated.value && address.value)
        rpcClient.sendSync('redirectWebViewUrl', { name: NAME, url: address.value });
    },
  );

  return {
    isOffered: computed(() => common.showAidora && Boolean(address.value)),
    isOpen: computed(() => header.AidoraWinIsShow),
    isKnown,
    toggle,
  };
}
