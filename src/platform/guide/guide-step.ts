import type { GuideManager } from './guide-manager';

const KEYS = [
  'INSTALL_LASER_HEAD',
  'PLACE_MATERIALS',
  'PROCESS_MODE_SELECT',
  'PROCESS_MODE_OPTIONS',
  'CUSTOM_MATERIALS_BTN',
  'CUSTOM_MATERIALS_MODAL',
  'CUSTOM_MATERIALS_CONFIRM',
  'DISTANCE_MEASUREMENT',
  'CALIBRATE_BTN',
  'CALIBRATE_BTN_SELECT',
  'CALIBRATE_MODAL',
  'CALIBRATE_CONFIRM',
  'CALIBRATE_AREA',
  'CALIBRATE_AREA_CONFIRM',
  'FONT_EDIT',
  'FONT_FAMILY_SELECT',
  'FONT_CALIBRATE_MOVE',
  'FONT_MOVE',
  'PROCESS_BTN',
  'PROCESS_START',
  'PROCESS_WAIT',
  'PROCESS_WORKING',
  'PROCESS_ERROR',
  'PROCESS_DISCONNECT',
  'PROCESS_RECONNECT',
  'PROCESS_PAUSE',
  'PROCESS_CANCEL',
  'PROCESS_FINISH',
] as const;
export type GUIDE_STEP_KEY = (typeof KEYS)[number];

/** The steps that the application itself asks about. */
export const GUIDE_STEP_KEY = Object.fromEntries(KEYS.map(key => [key, key])) as {
  readonly [Key in GUIDE_STEP_KEY]: Key;
};

/** What a check of the user's action says: "success" goes on, "notice" shows `msg`, anything else waits. */
export interface GuideVerdict {
  type: string;
  msg?: unknown;
  jumpStep?: string;
}

export interface GuideButton {
  label?: string;
  visible?: boolean;
  /** For the button's component. */
  attrs?: Record<string, unknown>;
  /** No tip points at it. */
  hideNextTooltips?: boolean;
  /** Asked before the guide moves. */
  click?: (manager: GuideManager) => GuideVerdict | Promise<GuideVerdict>;
}

/** What a step's dialog shows. */
export interface GuideIntro {
  icon?: string;
  title?: string;
  /** Its text may hold markup. */
  content?: string;
  image?: string;
  video?: string;
  /** The video opens in a dialog of its own when the step begins. */
  videoAutoPlay?: boolean;
  /** A button opens the video there. */
  videoEnlarge?: boolean;
  footer?: { prev?: GuideButton; next?: GuideButton };
}

export interface GuideStep {
  key?: string;
  /** "global": a large dialog in the middle, in place of a small one beside the control. */
  guideType?: string;
  /** Selector of the control that the step is about. */
  element?: string;
  /** Among several matches, the one whose "item-id" equals this. */
  elementItemId?: string;
  /** Selector of the part of the control that is shown in its place. */
  elementItemDom?: string;
  /** Room around the control: one to four pixel values, as in a style sheet. */
  elementPadding?: string;
  elementType?: 'select' | 'selectOption' | 'form';
  /** "click": a click on the control goes on. */
  trigger?: string;
  /** Part of the control where a click counts. */
  clickElement?: string;
  checker?: (manager: GuideManager) => GuideVerdict | Promise<GuideVerdict>;
  /** Runs when the step becomes current. */
  execute?: (manager: GuideManager) => unknown;
  /** The step opens a numbered step. */
  stepMark?: boolean;
  /** Set by the manager: the next step opens a numbered one, so the user confirms this one by a button. */
  lastSmallStep?: boolean;
  /** Set by the manager: the step is only reached by jumping to its key. */
  extra?: boolean;
  /** Milliseconds until the control is marked and its tip shown. */
  delayHighLight?: number;
  /** The control is outlined, and its tip shown. */
  guideHighLight?: boolean;
  /** Says beside the control what to do: a text key, or one whose variables are text keys too. */
  tooltips?: string | { content?: string; variableMsg?: Record<string, string> };
  tooltipsDirection?: string;
  /** Milliseconds after which the tip goes. */
  tooltipsTimeout?: number;
  /** Where the tip points in the window, if not at the control. */
  tooltipsPosition?: (manager: GuideManager) => Promise<{ x: number; y: number }>;
  /** "canvas": the tip points at the first text there. */
  to?: string;
  /** The small dialog's place: pixels from the window's edges. */
  position?: { top?: number; right?: number; bottom?: number; left?: number };
  /** Text key of the tip at the button that leads on. */
  nextTooltipsLabel?: string;
  /** The step's number in usage events. */
  gtmPage?: number;
  intro?: GuideIntro;
}

export interface GuideConfig {
  guideStep: GuideStep[];
  /** Steps that are only reached by jumping to their key. */
  extraStep?: GuideStep[];
  checkers?: {
    handler: (manager: GuideManager, keys?: unknown) => unknown;
    removeHandler?: () => unknown;
    keys?: unknown;
  }[];
  [name: string]: unknown;
}
