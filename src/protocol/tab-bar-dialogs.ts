/** Which dialogs the tab bar has. Menus leave out what would open one of the others. */
export const TAB_BAR_DIALOGS: Record<'settings' | 'updates' | 'guide', boolean> = {
  settings: true,
  updates: true,
  guide: false,
};
