/*
 * Defines the commands for a whole project and for exporting it. Most pass straight on to the
 * project or editor store; closing sends a message to the main process side instead. Where the
 * origin of a call is reported, `sourceName` translates it into the name used by the analytics.
 */
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useEditorStore } from '@/project/stores/editor-store';
import { useProjectStore } from '@/project/stores/project-store';
import { neighbours } from '@/project/neighbours';
import { defineCommands, type CommandSource } from '@/project/command';

const sourceName = (source: CommandSource) =>
  ({
    menu: GTM_SOURCE.FILE_MENU,
    hotkey: GTM_SOURCE.HOT_KEY,
    button: GTM_SOURCE.HEADER_BAR,
    context: GTM_SOURCE.CONTEXT_MENU,
  })[source];

/** Shows the rename dialog with the name that the tab has now. */
async function askForName(): Promise<void> {
  // The tab's name goes first and the project's own name steps in when there is none. An empty tab
  // name is kept, as `??` passes over null and undefined only.
  const tab = await postMessageToMain(COMMON_VIEW_EVENT.GetTabInfo, useProjectStore().projectID);
  const name = tab?.name ?? useProjectStore().projectName;
  useEditorStore().updateProjectRenameData({ visible: true, name });
}

export const projectCommands = defineCommands({
  newProject: {
    labelKey: 'common.menu.file_new',
    hotkey: 'New',
    run: () => useProjectStore().projectNew(),
  },
  openProject: {
    labelKey: 'common.menu.file_import',
    hotkey: 'Open',
    run: source => useProjectStore().projectOpen({ source: sourceName(source), type: 'local' }),
  },
  importImage: {
    labelKey: 'common.menu.file_import_image',
    hotkey: 'ImportImage',
    // A button for images counts as image mode here, not as the header bar that `sourceName` would
    // give.
    run: source =>
      useProjectStore().chooseImage({ source: source === 'button' ? GTM_SOURCE.IMAGE_MODE : sourceName(source) }),
  },
  closeProject: {
    labelKey: 'common.close',
    hotkey: 'Close',
    run: () => postMessageToMain(COMMON_VIEW_EVENT.PrepareDeleteTab, useProjectStore().projectID),
  },
  saveProject: {
    labelKey: 'common.menu.file_save',
    icon: 'editor-topbar-save',
    hotkey: 'Save',
    // A save handler from the cloud neighbour takes the place of the store's own. Either is called
    // without its object, so it can't rely on `this`.
    run: () => (neighbours.cloud.handleSaveProject ?? useProjectStore().projectSave)(),
  },
  saveProjectAs: {
    labelKey: 'common.menu.file_save_as',
    hotkey: 'SaveAs',
    // Goes to the store directly, even when the cloud neighbour has a save handler.
    run: () => useProjectStore().projectSave(true),
  },
  renameProject: { labelKey: 'common.menu.file_rename', run: askForName },
  exportSvg: {
    labelKey: 'common.menu.export_svg',
    hotkey: 'ExportSvg',
    run: source => useEditorStore().exportSVG({ onlySelected: false, source: sourceName(source) }),
  },
  exportSelectedSvg: {
    labelKey: 'editor.context_menu.export_svg',
    enabled: () => !useEditorStore().isEditingMode && useEditorStore().selected.num > 0,
    run: source => useEditorStore().exportSVG({ onlySelected: true, source: sourceName(source) }),
  },
});
