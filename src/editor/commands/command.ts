import type { TextKey } from '@/pages/l10n';
import type { IconName } from '@/pages/ui-kit/icons';
import type { HotkeyName } from './hotkeys/platform-hotkeys';

/** Where the user asked for a command. */
export type CommandSource = 'menu' | 'hotkey' | 'button' | 'context';

/** One thing that the editor does for the user. Menus, hotkeys and buttons all go through these. */
export interface Command {
  labelKey: TextKey;
  icon?: IconName;
  hotkey?: HotkeyName;
  /** Always when absent. */
  enabled?(): boolean;
  run(source: CommandSource): unknown;
}

export const defineCommands = <const Id extends string>(table: Record<Id, Command>): Record<Id, Command> => table;
