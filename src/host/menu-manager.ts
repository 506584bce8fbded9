/*
 * Builds the menu's entries with their actions, shows them through the shell, and runs the action
 * whose id comes back. `updateMenu` has to come first, since until then both lists are empty and
 * there is nothing to choose.
 */
import type { MenuItem } from '@/protocol/shell-page';
import type { EditCommand } from './shell/shell';
import type { TextManager } from './text-manager';
import type { ViewManager } from './views/view-manager';

interface MenuContext {
  viewManager: ViewManager;
  i18nManager: TextManager;
  quit: () => void;
}

interface Entry extends MenuItem {
  act?: () => unknown;
}

/**
 * The empty id marks it as something that can't be chosen.
 */
const separator: Entry = { id: '', label: '', separator: true };

/** The application's menu. The tab bar draws its own; this one pops up where a page asks for it. */
export class MenuManager {
  private entries: Entry[] = [];
  private editing: Entry[] = [];

  /**
   * Texts, views and `quit` are taken at the time of the call, so a change in any of them reaches
   * the menu with the next call.
   */
  updateMenu({ viewManager, i18nManager, quit }: MenuContext): void {
    const { commonView, shell } = viewManager;
    // The command doubles as the entry's id.
    const edit = (label: string, command: EditCommand): Entry => ({
      id: command,
      label,
      act: () => shell.edit(command),
    });
    const checkForUpdates = () => commonView?.tell('CheckSoftwareUpdate', { from: 'manualCheck' });
    const openSettings = () => commonView?.tell('ToggleSetting', { status: true });
    const update = {
      id: 'update',
      label: i18nManager.t('common.menu.check_for_update') ?? 'Check for Updates...',
      act: checkForUpdates,
    };
    const setting = { id: 'setting', label: i18nManager.t('common.menu.setting') ?? 'Setting', act: openSettings };
    this.entries = [update, setting, { id: 'quit', label: i18nManager.t('common.menu.quit') ?? 'Quit', act: quit }];
    this.editing = [
      separator,
      edit('Undo', 'undo'),
      edit('Redo', 'redo'),
      separator,
      edit('Copy', 'copy'),
      edit('Cut', 'cut'),
      edit('Paste', 'paste'),
      edit('Select All', 'selectAll'),
    ];
  }

  async popUp({ shell, currentId, homeView }: ViewManager, x: number, y: number): Promise<void> {
    // The home page has nothing to edit.
    const entries = currentId === homeView?.id ? this.entries : [...this.entries, ...this.editing];
    // The actions stay here; the shell gets what it needs to draw, and answers with an id.
    const items = entries.map(({ id, label, separator }) => ({ id, label, separator }));
    const chosen = await shell.showMenu(x, y, items);
    // The check for an id keeps separators out even if the answer is empty. Awaiting the action
    // lets its failure reach the caller.
    await entries.find(({ id }) => id && id === chosen)?.act?.();
  }
}
