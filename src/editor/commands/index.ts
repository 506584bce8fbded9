/**
 * The editor's commands: one table that menus, hotkeys, buttons and context menus share. `hotkeyPlugin` binds their
 * keys, `useMenus` makes the main menu of them.
 */
import { HotkeyTexts } from '@/platform/hotkeys';
import { arrangeCommands } from './arrange-commands';
import type { CommandSource } from './command';
import { editCommands } from './edit-commands';
import { projectCommands } from './project-commands';
import { toolCommands } from './tool-commands';
import { viewCommands } from './view-commands';

export const commands = {
  ...projectCommands,
  ...editCommands,
  ...toolCommands,
  ...arrangeCommands,
  ...viewCommands,
};
export type CommandId = keyof typeof commands;

export const isCommandEnabled = (id: CommandId): boolean => commands[id].enabled?.() ?? true;

/** Does nothing while the command isn't enabled. */
export function runCommand(id: CommandId, source: CommandSource): unknown {
  return isCommandEnabled(id) ? commands[id].run(source) : undefined;
}

/** The keys of a command as people read them; an empty text without any. */
export function hotkeyTextOf(id: CommandId): string {
  const { hotkey } = commands[id];
  return hotkey ? HotkeyTexts[hotkey] : '';
}

export {
  actionSelectedLimitMap,
  isArrangeGroupEnabled,
  type ArrangeCommandId,
  type ArrangeGroup,
} from './arrange-commands';
export type { Command, CommandSource } from './command';
