import type { Component } from 'vue';

/** One control, or a group of them, in a form of the settings frame. */
export interface KvxFormEntry {
  id?: string;
  type?: string;
  label?: string;
  labelProps?: Record<string, unknown>;
  labelWrapperClass?: string;
  labelWrap?: boolean;
  tips?: string | Record<string, unknown>;
  icon?: string;
  value?: any;
  defaultValue?: unknown;
  attrs?: Record<string, any>;
  customComponent?: Component;
  itemTips?: string;
  itemTipsProps?: Record<string, unknown>;
  className?: any;
  itemStyle?: any;
  hidden?: boolean;
  disabled?: boolean;
  children?: KvxFormEntry[];
  inline?: boolean;
  spaceProps?: Record<string, unknown>;
  showRedDot?: boolean;
}
