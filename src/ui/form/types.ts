/*
 * Describes a form as plain data: a list of item records, values and rules keyed by item name, and
 * a handler that hears of changes. Items can nest, and whether one is visible or disabled may be
 * worked out from the values of the whole form. Checking the rules yields warnings for the caller,
 * while each item concerned is told through a listener. There are only types here, so nothing is
 * checked at run time.
 */
import type { RuleItem } from 'async-validator';
import type { Component } from 'vue';
import type { TipsContent } from '../inputs/types';

export type FormValues = Record<string, any>;
/**
 * Takes as many values as the widget emits: one that emits 1 and 2 in item `b` leads to a call
 * with `'b', 1, 2`.
 */
export type FormHandler = (name: string, ...values: any[]) => unknown;
export type ComponentsMap = Record<string, Component>;

/** A widget beside an item's main one. */
export interface SideWidget {
  widget?: string;
  type?: string;
  name?: string;
  label?: string;
  widgetAttrs?: Record<string, any>;
  attrs?: Record<string, any>;
  value?: unknown;
  widgetInPopover?: Record<string, any>;
  /**
   * Declared with a single value of any type, unlike the predicate of an item, which is declared
   * with the map of all the form's values.
   */
  visible?: boolean | ((value: any) => boolean);
}

export interface FormItemRecord {
  /**
   * Ties the item to its rules: an item without a name registers no validity listener and so never
   * hears of an error.
   */
  name?: string;
  widget?: string;
  type?: string;
  widgetAttrs?: Record<string, any>;
  attrs?: Record<string, any>;
  label?: string;
  labelTips?: TipsContent;
  labelPopoverProps?: Record<string, any>;
  labelExtra?: string;
  unitExtra?: string | boolean;
  labelSuffix?: SideWidget;
  labelClassName?: any;
  textClassName?: any;
  labelVertical?: boolean;
  showRedDot?: boolean;
  inline?: boolean;
  itemStyle?: any;
  itemClass?: any;
  inputWrapperStyle?: any;
  inputWrapperClass?: any;
  prefix?: SideWidget;
  suffix?: SideWidget;
  widgetInPopover?: Record<string, any>;
  desc?: string;
  descIcon?: string;
  descClassName?: any;
  /**
   * A function is given the values of all items, so one item can depend on another: `values =>
   * values.a === 2` shows it only while `a` is 2.
   */
  visible?: boolean | ((values: FormValues) => boolean);
  disabled?: boolean | ((values: FormValues) => boolean);
  collapsable?: boolean;
  defaultCollapseState?: boolean;
  /**
   * Held by the owner: a click on the label only calls `onCollapseStateChange`, and the item folds
   * or opens when the new state arrives here.
   */
  currentCollapseState?: boolean;
  onCollapseStateChange?: (folded: boolean) => void;
  /**
   * Changes within these reach the form's handler under the child's own name, without that of the
   * parent.
   */
  childs?: FormItemRecord[];
  slots?: Component[];
  hide?: boolean;
}

/**
 * `message` and `field` belong to the form and are taken off before the rule goes to
 * async-validator. A text is passed through `labelText`, whereas the result of a function is shown
 * as it is.
 */
export type FormRule = Omit<RuleItem, 'message'> & {
  message?: string | (() => string);
  /** Checks the value of this other item. */
  field?: string;
};
/**
 * Keyed by item name. The order of the keys matters, since `validate` checks them one after
 * another and stops at the first failure.
 */
export type FormRules = Record<string, FormRule[]>;

/**
 * No `warnings` means that no failure is reported. A failure comes as `[[error]]`, a single inner
 * list with the error that was caught. `validateAll` returns an empty object in either case.
 */
export interface FormWarnings {
  warnings?: unknown[][];
}

/** Told whether an item is valid, and what is wrong with it. */
export type ValidityListener = (valid: boolean, message?: string) => void;
