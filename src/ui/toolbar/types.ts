import type { Component } from 'vue';

export interface ActionData {
  id?: string;
  /** Overrides the highlight that `selectKeys` gives. */
  active?: boolean;
  [prop: string]: unknown;
}

/** One entry of an action bar. */
export interface Action {
  type: 'button' | 'dropdown-button' | 'popover-button' | 'divider' | (string & {});
  data?: ActionData;
  title?: string;
  /** Follows the title in the tooltip, for instance a shortcut. */
  suffix?: string | Component;
  show?: boolean;
}

export interface MenuOption {
  id?: string;
  key?: string | number;
  label?: unknown;
  suffix?: string;
  children?: MenuOption[];
  tooltip?: { content?: string; placement?: string };
  tooltipShow?: boolean;
  [member: string]: unknown;
}

/** What a row of tooltips needs of each of its members. */
export interface TooltipOwner {
  $el?: Element;
  tooltipRef?: { $el?: Node; setShow(show: boolean): void } | null;
  setShowTooltip?(show: boolean): void;
  setShow?(show: boolean): void;
}
