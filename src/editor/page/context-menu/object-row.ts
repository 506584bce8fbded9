import { getItemDefaultConfig } from '@/protocol/canvas-defaults';
import { translate } from '@/texts';

/** An element or a group in a list. */
export interface ObjectRow {
  key: string;
  type: string;
  isCompoundPath?: boolean;
  value?: string;
  text?: string;
  selected?: boolean;
  /** Its own lock and visibility; groups have none. */
  lockState?: boolean;
  visibleState?: boolean;
  /** What holds with the group's taken in. */
  enableTransform?: boolean;
  visible?: boolean;
  isChild?: boolean;
}

const LONGEST_TEXT = 20;

export function nameOfRow(row: ObjectRow): string {
  if (row.value) return row.value;
  if (row.text) return row.text.replace(/\s+/g, ' ').slice(0, LONGEST_TEXT);
  return translate(getItemDefaultConfig(row)?.name ?? '');
}

export const isRowLocked = ({ lockState, enableTransform }: ObjectRow): boolean =>
  lockState === true || enableTransform === false;

export const isRowVisible = ({ visibleState, visible }: ObjectRow): boolean =>
  visibleState !== false && visible === true;
