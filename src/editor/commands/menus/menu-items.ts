import { h, type VNode } from 'vue';
import { t, type TextKey } from '@/texts';
import { SvgIcon } from '@/ui/icons';
import {
  commands,
  hotkeyTextOf,
  isCommandEnabled,
  runCommand,
  type Command,
  type CommandId,
  type CommandSource,
} from '..';

export interface MenuItem {
  key: string | number;
  id?: string;
  label?: string;
  disabled?: boolean;
  show?: boolean;
  /** At the right end of the row. */
  suffix?: string;
  children?: MenuItem[];
  icon?: () => VNode | null;
  tooltip?: { placement?: string; content: string };
  tooltipShow?: boolean;
  onSelected?(item: MenuItem): unknown;
  type?: 'divider' | 'render';
  /** Draws a row that isn't chosen itself. */
  render?(): VNode;
}

export const getDividerOption = (): MenuItem => ({ key: `divider-${crypto.randomUUID()}`, type: 'divider' });

export const renderCheckIcon = (on: boolean) => (): VNode | null =>
  on ? h(SvgIcon, { name: 'common-checkmark', size: '16px', style: { marginRight: '4px' } }) : null;

/** The row of a command. One that nobody has brought has none. */
export function commandItem(
  id: CommandId,
  key: string,
  more: Partial<MenuItem> = {},
  source: CommandSource = 'menu',
): MenuItem {
  const command: Command | undefined = commands[id];
  return {
    key,
    id: key,
    show: command !== undefined && command.visible?.() !== false,
    label: command && t(command.labelKey),
    suffix: hotkeyTextOf(id) || undefined,
    disabled: !isCommandEnabled(id),
    onSelected: () => runCommand(id, source),
    ...more,
  };
}

/** The row of a command that keeps its place: greyed where others go. */
export const lastingItem = (id: CommandId, key: string, more: Partial<MenuItem> = {}): MenuItem =>
  commandItem(id, key, { show: commands[id] !== undefined, ...more });

/** Without rows that don't show, and without dividers that divide nothing. */
export function tidyMenu(items: readonly MenuItem[]): MenuItem[] {
  const shown = items.filter(({ show }) => show !== false);
  return shown.filter(
    ({ type }, index) => type !== 'divider' || (index > 0 && shown[index + 1] && shown[index + 1].type !== 'divider'),
  );
}

export const subMenu = (key: string, labelKey: TextKey, children: MenuItem[]): MenuItem => ({
  key,
  id: key,
  children,
  label: t(labelKey),
});
