import type { HotkeyName } from '@/platform/hotkeys';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';

/** Where the user asked for a command. */
export type CommandSource = 'menu' | 'hotkey' | 'button' | 'context';

/** One thing that the editor does for the user. Menus, hotkeys and buttons all go through these. */
export interface Command {
  labelKey: TextKey;
  icon?: IconName;
  hotkey?: HotkeyName;
  /** Always when absent. Menus leave out what isn't visible, and show greyed what isn't enabled. */
  visible?(): boolean;
  /** Always when absent. */
  enabled?(): boolean;
  run(source: CommandSource): unknown;
}

export const defineCommands = <const Id extends string>(table: Record<Id, Command>): Record<Id, Command> => table;

/** Commands of an area carry its name before theirs: "imaging.crop". */
export type FeatureCommandId = `${string}.${string}`;
