import type { Component } from 'vue';

/** One control, or a group of them, in a form of the settings frame. */
export interface KvxFormEntry {
  id?: string;
  type?: string;
  label?: string;
  labelProps?: Record<string, any>;
  labelWrapperClass?: string;
  labelWrap?: boolean;
  tips?: string | Record<string, any>;
  icon?: string;
  value?: any;
  defaultValue?: any;
  attrs?: Record<string, any>;
  customComponent?: Component;
  itemTips?: string;
  itemTipsProps?: Record<string, any>;
  className?: any;
  itemStyle?: any;
  hidden?: boolean;
  disabled?: boolean;
  children?: KvxFormEntry[];
  inline?: boolean;
  spaceProps?: Record<string, any>;
  showRedDot?: boolean;
}
