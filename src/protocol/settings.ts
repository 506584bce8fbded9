/** The user's settings: where each is kept in page storage and what it starts with. */

export const SETTING_CACHE_KEYS = {
  SettingUnit: 'SETTING_UNIT',
  SettingPressUnit: 'SETTING_PRESS_UNIT',
  SettingLangKey: 'LANG_KEY',
  SettingGraphicsCurvesQuality: 'graphics_curves_quality',
  SettingEnableSnapping: 'ENABLE_SNAPPING',
  SettingEnableShowFill: 'ENABLE_SHOW_FILL',
  /** What it was when the application started: a change holds from the next start on. */
  SettingShownFill: 'ENABLE_SHOW_FILL_OF_RUN',
  SettingFitArea: 'ACCURATE_HIT_AREA',
  SettingUpdateDevice: 'SettingUpdateDevice',
  SettingAutoDlUpdatePkg: 'SettingAutoDlUpdatePkg',
  SettingFitResize: 'FIT_RESIZE',
  SettingDxfParser: 'dxf_parser',
  SettingDxfPrecision: 'SettingDxfPrecision',
  SettingLogLevel: 'LOG_LEVEL',
  SettingAllowUsageData: 'ALLOW_USAGE_DATA',
  SettingGridConfig: 'GRID_CONFIG',
} as const;
/**
 * The union of the storage keys, not of the property names: 'LANG_KEY' belongs to it,
 * 'SettingLangKey' doesn't.
 */
export type SETTING_CACHE_KEYS = (typeof SETTING_CACHE_KEYS)[keyof typeof SETTING_CACHE_KEYS];

export const DXF_PARSER_VERSION = {
  OLD: 'old',
  NEW: 'new',
} as const;
export type DXF_PARSER_VERSION = (typeof DXF_PARSER_VERSION)[keyof typeof DXF_PARSER_VERSION];

/**
 * Its fields are named by the values of SETTING_CACHE_KEYS, so a storage key also looks up the
 * type of its setting. The compiler doesn't tie the two lists together: a key added above needs a
 * field here by hand. Once it is here, createSettingDefaults doesn't compile until it gives a
 * default.
 */
export interface SettingValues {
  SETTING_UNIT: string;
  SETTING_PRESS_UNIT: string;
  LANG_KEY: string;
  graphics_curves_quality: string;
  ENABLE_SNAPPING: boolean;
  ENABLE_SHOW_FILL: boolean;
  ENABLE_SHOW_FILL_OF_RUN: boolean;
  ACCURATE_HIT_AREA: boolean;
  SettingUpdateDevice: boolean;
  SettingAutoDlUpdatePkg: boolean;
  /** "true", "false" or "null" for no remembered choice. */
  FIT_RESIZE: string;
  /**
   * Typed as a plain string, so the compiler doesn't hold it to DXF_PARSER_VERSION; the default
   * 'old' is the value of its OLD.
   */
  dxf_parser: string;
  SettingDxfPrecision: number;
  LOG_LEVEL: string;
  ALLOW_USAGE_DATA: boolean;
  GRID_CONFIG: { color: 'strong' | 'normal' | 'weak'; isShow: boolean };
}

/**
 * Builds a new object on each call, the nested GRID_CONFIG included, so a caller may change its
 * copy without altering later defaults. The language is taken over unchecked.
 */
export function createSettingDefaults(systemLanguage: string): SettingValues {
  return {
    SETTING_UNIT: 'mm',
    SETTING_PRESS_UNIT: 'psi',
    LANG_KEY: systemLanguage,
    graphics_curves_quality: 'high',
    ENABLE_SNAPPING: true,
    ENABLE_SHOW_FILL: true,
    ENABLE_SHOW_FILL_OF_RUN: true,
    ACCURATE_HIT_AREA: false,
    SettingUpdateDevice: true,
    SettingAutoDlUpdatePkg: false,
    FIT_RESIZE: 'null',
    dxf_parser: 'old',
    SettingDxfPrecision: 0.01,
    LOG_LEVEL: 'info',
    ALLOW_USAGE_DATA: true,
    GRID_CONFIG: { color: 'normal', isShow: true },
  };
}
