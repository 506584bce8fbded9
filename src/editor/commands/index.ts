/**
 * The editor's commands: one table that menus, hotkeys, buttons and context menus share. `hotkeyPlugin` binds their
 * keys, `useMenus` makes the main menu of them.
 */
import { HotkeyTexts } from '@/platform/hotkeys';
import type { Command, CommandSource, FeatureCommandId } from '@/project/command';
import { features } from '@/project/feature';
import { applyPendingInput } from '@/ui/inputs/pending-input';
import { arrangeCommands } from './arrange-commands';
import { editCommands } from './edit-commands';
import { nodeCommands } from './node-commands';
import { objectCommands } from './object-commands';
import { projectCommands } from './project-commands';
import { textCommands } from './text-commands';
import { toolCommands } from './tool-commands';
import { viewCommands } from './view-commands';

const ownCommands = {
  ...projectCommands,
  ...editCommands,
  ...toolCommands,
  ...arrangeCommands,
  ...objectCommands,
  ...nodeCommands,
  ...textCommands,
  ...viewCommands,
};
export type OwnCommandId = keyof typeof ownCommands;
export type CommandId = OwnCommandId | FeatureCommandId;

/** The editor's own commands and those that features have brought; these may be missing. */
export const commands = Object.assign(features.commands, ownCommands) as Record<OwnCommandId, Command> &
  Record<FeatureCommandId, Command | undefined>;

const commandOf = (id: CommandId): Command | undefined => commands[id];

export function isCommandEnabled(id: CommandId): boolean {
  const command = commandOf(id);
  return command !== undefined && command.visible?.() !== false && command.enabled?.() !== false;
}

/** Does nothing while the command isn't enabled. A value that was just typed comes first. */
export function runCommand(id: CommandId, source: CommandSource): unknown {
  applyPendingInput();
  return isCommandEnabled(id) ? commandOf(id)!.run(source) : undefined;
}

/** The keys of a command as people read them; an empty text without any. */
export function hotkeyTextOf(id: CommandId): string {
  const hotkey = commandOf(id)?.hotkey;
  return hotkey ? HotkeyTexts[hotkey] : '';
}

export { isArrangeGroupEnabled, type ArrangeCommandId, type ArrangeGroup } from './arrange-commands';
export { isSelected } from './object-commands';
export type { Command, CommandSource } from '@/project/command';
