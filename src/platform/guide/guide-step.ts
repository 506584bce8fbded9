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
  attrs?: Record<string, unknown>;
  hideNextTooltips?: boolean;
  click?: (manager: GuideManager) => GuideVerdict | Promise<GuideVerdict>;
}

export interface GuideStep {
  key?: string;
  /** Selector of the control that the step is about. */
  element?: string;
  /** Among several matches, the one whose "item-id" equals this. */
  elementItemId?: string;
  elementItemDom?: string;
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
  lastSmallStep?: boolean;
  extra?: boolean;
  delayHighLight?: number;
  guideHighLight?: boolean;
  nextTooltipsLabel?: string;
  gtmPage?: number;
  intro?: {
    icon?: string;
    title?: string;
    content?: string;
    footer?: { prev?: GuideButton; next?: GuideButton };
    [name: string]: unknown;
  };
  [name: string]: unknown;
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
