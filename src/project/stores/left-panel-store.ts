/*
 * Keeps which panel is chosen at the left edge, whether the side panel shows, and two flags of a
 * guide. Choosing a panel sets the visibility with it, whereas the visibility can also be changed
 * alone.
 */
import { defineStore } from 'pinia';
import { nextTick, ref } from 'vue';

export const LeftPanel = {
  Imagora: 'imagora',
  CanvasList: 'canvasList',
  DisplayObjectList: 'displayObjectList',
  ShapeList: 'shapeList',
  ExternalAppList: 'externalAppList',
  TemplateList: 'Template',
  None: '',
} as const;
/**
 * Union of the values above, under the same name, so that one import serves as both type and
 * object.
 */
export type LeftPanel = (typeof LeftPanel)[keyof typeof LeftPanel];

/** Which panel is open at the left edge. */
export const useLeftPanelStore = defineStore('leftPanelStore', () => {
  const activePanel = ref<LeftPanel>(LeftPanel.None);
  const leftSidePanelVisible = ref(false);
  const guideLearnAgain = ref({ show: false, hasOperatedMenu: false });
  return {
    activePanel,
    leftSidePanelVisible,
    guideLearnAgain,
    /** Asking for the open panel closes it. */
    updateCurrentPanel(panel: LeftPanel, force = false): void {
      // With 'shapeList' open, asking for it again closes it; with force it stays open.
      activePanel.value = !force && panel === activePanel.value ? LeftPanel.None : panel;
      leftSidePanelVisible.value = activePanel.value !== LeftPanel.None;
    },
    updateLeftSidePanelVisible(visible: boolean): void {
      leftSidePanelVisible.value = visible;
    },
    updateShowGuideLearnAgain(show: boolean): void {
      guideLearnAgain.value.show = show;
    },
    updateHasOperatedMenuItem(done: boolean): void {
      guideLearnAgain.value.hasOperatedMenu = done;
    },
    async showGuideLearning(): Promise<void> {
      guideLearnAgain.value = { show: true, hasOperatedMenu: false };
      // Without this wait Vue would merge both changes, and watchers of show would miss that it
      // was true.
      await nextTick();
      guideLearnAgain.value.show = false;
    },
  };
});
