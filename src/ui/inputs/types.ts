import type { Component, VNode } from 'vue';

export interface TipsContent {
  images?: { type?: string; url: string }[];
  title?: string;
  contents?: string[];
  footer?: { type?: string; label: string; props?: Record<string, unknown> }[];
}

export interface TriggerSlot {
  type?: string;
  label?: string;
  icon?: string;
  props?: Record<string, unknown>;
}

/** What the controls say of their label. */
export interface LabelProps {
  label?: string;
  tips?: string | Record<string, any>;
  labelProps?: Record<string, any>;
  labelWrapperClass?: string;
  labelWrap?: boolean;
}

export interface ChoiceOption {
  value?: any;
  label?: any;
  icon?: string;
  disabled?: boolean;
  [member: string]: any;
}

export type Content = string | Component | (() => VNode | string);

/** Reports the option that the pointer or the arrow keys are on, before it is chosen. */
export interface PendingListeners {
  onMouseEvent?: (event: { isLeave: boolean; value: unknown; props: Record<string, unknown> }) => void;
  onNodePendChange?: (event: { value: any; props: Record<string, unknown> }) => void;
}

/** Of the list of ready values in a number field. What isn't named here goes to the library's list. */
export interface PresetProps extends PendingListeners {
  options?: ChoiceOption[];
  renderOption?: (info: { node: VNode; option: any; selected: boolean }) => VNode;
  [prop: string]: any;
}
