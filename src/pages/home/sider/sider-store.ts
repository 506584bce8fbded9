/*
 * Builds the side menu's entries and decides what a click on them does. handleActiveMenu sends the
 * key of a site to its handler in openSite, which opens a tab, an overlay page or a browser
 * window. The keys 'home' and 'my-space' switch home.activeMenu instead. A site needs an address
 * from siderSites, both to be listed and to be opened.
 */
import { useLocalStorage } from '@vueuse/core';
import { defineStore } from 'pinia';
import { computed } from 'vue';
import { gtmButtonClick, gtmCraftlet, gtmEnterCloud, gtmHomeNavMenu } from '@/platform/analytics/application-events';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { t } from '@/texts';
import { siderSites, type SiderSite } from '../maker-sites';
import { useRecommendedStore } from '../recommended/recommended-store';
import { useEmbedPageStore } from '../stores/embed-page-store';
import { useHomeStore } from '../stores/home-store';

export interface MenuEntry {
  key: string;
  label: string;
  icon: string;
  /**
   * Set by the two main entries here. A click on a site doesn't make it the active menu, so those
   * entries go without.
   */
  activeIcon?: string;
  /** A short word that draws the eye until the entry was used. */
  tag?: string;
  /** Shown beside the entry under the pointer. */
  guideContent?: string;
}

/**
 * A text key: the label translates it, while openEmbedTab is given the key itself.
 */
const TITLE = 'v2_3.qarro_sketchwell';

/** The entries beside the home page, and where they lead. */
export const useSiderStore = defineStore('siderStore', () => {
  const home = useHomeStore();
  const page = useEmbedPageStore();
  // Both flags lie in local storage, so an entry that was used stays without its tag after a
  // restart.
  const knowsSupport = useLocalStorage('left-nav-menu-supportCenter-guide', false);
  const knowsMaterials = useLocalStorage('left-nav-menu-materialRiduVod-guide', false);

  const mainMenus = computed<MenuEntry[]>(() => [
    {
      key: 'home',
      label: t('home.title'),
      icon: 'home-sider-home-default',
      activeIcon: 'home-sider-home-focus',
    },
    {
      key: 'my-space',
      label: t('home.my_space'),
      icon: 'home-sider-myspace-default',
      activeIcon: 'home-sider-myspace-focus',
    },
  ]);

  const projectMenus = computed<MenuEntry[]>(() => {
    const entries: (MenuEntry & { key: SiderSite })[] = [
      { key: 'qarroProjects', label: t(TITLE), icon: 'home-sider-qarro-default' },
      {
        key: 'supportCenter',
        label: 'Support Center',
        icon: 'common-helpout1',
        ...(!knowsSupport.value && { tag: 'New', guideContent: t('v2_4.click_support_center') }),
      },
      {
        key: 'materialRiduVod',
        label: t('v2_4.material_dorvik'),
        icon: 'home-sider-material-default',
        ...(!knowsMaterials.value && { tag: 'New' }),
      },
      { key: 'Academy', label: 'Academy', icon: 'home-sider-academy' },
    ];
    // Drops the sites that have no address at the moment.
    return entries.filter(({ key }) => siderSites[key]());
  });

  const openSite: Record<SiderSite, (url: string) => void> = {
    qarroProjects(url) {
      gtmHomeNavMenu({ name: 'qarroProjects' });
      void home.openEmbedTab({ url, title: TITLE });
    },
    craftlet(url) {
      gtmCraftlet();
      page.openEmbedPage(url, () => void useRecommendedStore().getRecommends());
    },
    supportCenter(url) {
      page.openEmbedPage(url);
      gtmButtonClick({ name: 'supportCenter' });
      // projectMenus reads this flag, so the tag and the guide vanish with the first use.
      knowsSupport.value = true;
    },
    materialRiduVod(url) {
      page.openEmbedPage(url);
      knowsMaterials.value = true;
    },
    Academy(url) {
      window.open(url, '_blank');
      // The page opens outside the home page, so the menu goes back to 'home'; if it is there
      // already, nothing happens.
      handleActiveMenu('home');
    },
  };

  function handleActiveMenu(key: string): void {
    // Asks for own keys, as a name like 'toString' would otherwise be found on the prototype.
    if (Object.hasOwn(openSite, key)) {
      const url = siderSites[key as SiderSite]();
      if (url) openSite[key as SiderSite](url);
      return;
    }
    // A repeated or unknown key ends here, so analytics counts real changes of the menu.
    if (key === home.activeMenu || (key !== 'home' && key !== 'my-space')) return;
    if (key === 'my-space') gtmEnterCloud();
    home.activeMenu = key;
    gtmHomeNavMenu({ name: key });
  }

  return {
    mainMenus,
    projectMenus,
    handleActiveMenu,
    /** Offline there is nowhere else to go. */
    isOffered: hasOnlineServices(),
  };
});
