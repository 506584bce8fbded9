/** Kinds, states and choices of a job. Stored and sent as they stand, old spellings included. */

export const PROCESSING_MODE = {
  LASER_PLANE: 'LASER_PLANE',
  LASER_CYLINDER: 'LASER_CYLINDER',
  LASER_CYLINDER_ROLLER: 'LASER_CYLINDER_ROLLER',
  LASER_CYLINDER_CATCH: 'LASER_CYLINDER_CATCH',
  FREE_PLANE: 'FREE_PLANE',
  PASS_THROUGH: 'PASS_THROUGH',
  SUPER_LASER_PLANE: 'SUPER_LASER_PLANE',
  KNIFE_CUT: 'KNIFE_CUT',
  PRINTER_KNIFE_CUT: 'PRINTER_KNIFE_CUT',
  LASER_CONVEYOR_FEEDER: 'LASER_CONVEYOR_FEEDER',
  CURVE_PROCESS: 'CURVE_PROCESS',
  LASER_CYLINDER_CURVED_SURFACE: 'LASER_CYLINDER_CURVED_SURFACE',
  LASER_EXTENDER: 'LASER_EXTENDER',
  FLOOR_PLANE: 'FLOOR_PLANE',
  PASSIVE_KNIFE_CUT: 'PASSIVE_KNIFE_CUT',
  ACTIVE_KNIFE_CUT: 'ACTIVE_KNIFE_CUT',
  PRESS_PRINT: 'PRESS_PRINT',
  DISC_PRESS_CUT: 'DISC_PRESS_CUT',
  BRUSH_PAINTING: 'BRUSH_PAINTING',
  INK_PRINT: 'INK_PRINT',
  SCREEN_PRINT: 'SCREEN_PRINT',
  FREE_COMBINATION: 'FREE_COMBINATION',
  BATCH_PROCESS: 'BATCH_PROCESS',
  CONVEYOR_EXTENSION: 'CONVEYOR_EXTENSION',
  RELIEF_PROCESS: 'RELIEF_PROCESS',
  KNIFE_COMBINE: 'KNIFE_COMBINE',
  FIXTURE_PLANE: 'FIXTURE_PLANE',
  RACK_PLANE: 'RACK_PLANE',
  HONEYCOMB_PANEL: 'HONEYCOMB_PANEL',
  BATCH_PROCESS_VARIABLES: 'BATCH_PROCESS_VARIABLES',
  HOT_PEN: 'HOT_PEN',
  NUM_CTRL_CLEAN_PLNAE: 'NUM_CTRL_CLEAN_PLNAE',
} as const;
/**
 * The type shares its name with the object, so one import brings both. `as const` keeps each value
 * a literal, which makes this a union of the strings above; without it the type would be plain
 * `string`. An entry added to the object joins the union by itself. The pairs below work the same
 * way.
 */
export type PROCESSING_MODE = (typeof PROCESSING_MODE)[keyof typeof PROCESSING_MODE];

/**
 * 'ACTIVE_KNIFE_CUT' and 'INK_PRINT' are values of PROCESSING_MODE too. Such a string alone
 * doesn't tell a mode from a type, and the compiler accepts it as either.
 */
export const PROCESSING_TYPE = {
  VECTOR_CUTTING: 'VECTOR_CUTTING',
  /** “Score” on the screen. */
  VECTOR_ENGRAVING: 'VECTOR_ENGRAVING',
  FILL_VECTOR_ENGRAVING: 'FILL_VECTOR_ENGRAVING',
  BITMAP_ENGRAVING: 'BITMAP_ENGRAVING',
  KNIFE_CUTTING: 'KNIFE_CUTTING',
  ACTIVE_KNIFE_CUT: 'ACTIVE_KNIFE_CUT',
  ACTIVE_PRESS: 'ACTIVE_PRESS',
  ACTIVE_PRESS_FILL: 'ACTIVE_PRESS_FILL',
  ACTIVE_DISC_PRESS: 'ACTIVE_DISC_PRESS',
  BRUSH_PAINTING_LINE: 'BRUSH_PAINTING_LINE',
  BRUSH_PAINTING_BLOCK: 'BRUSH_PAINTING_BLOCK',
  INK_PRINT: 'INK_PRINT',
  RELIEF: 'RELIEF',
  INTAGLIO: 'INTAGLIO',
  LINE_HOT_PEN: 'LINE_HOT_PEN',
  FILL_HOT_PEN: 'FILL_HOT_PEN',
  NUM_CTRL_CLEAN: 'NUM_CTRL_CLEAN',
  COLOR_ENGRAVING: 'COLOR_ENGRAVING',
} as const;
export type PROCESSING_TYPE = (typeof PROCESSING_TYPE)[keyof typeof PROCESSING_TYPE];

/** States of a machine and of the job it runs. */
export const PROCESSING_EVENT = {
  IDLE: 'IDLE',
  FRAME_READY: 'FRAME_READY',
  FRAME_WORKING: 'FRAME_WORKING',
  BEFORE_START: 'BEFORE_START',
  START_PROCESS: 'START_PROCESS',
  PAUSE_PROCESS: 'PAUSE_PROCESS',
  CANCEL_PROCESS: 'CANCEL_PROCESS',
  FINISH_PROCESS: 'FINISH_PROCESS',
  WORK: 'Work',
  SLEEP: 'SLEEP',
  DRAIN: 'drain',
  ERROR: 'error',
  MODE_CHANGE: 'MODE_CHANGE',
  HEAT_STARTED: 'HEAT_STARTED',
  AUTOFOCUS: 'AUTOFOCUS',
  MEASURE: 'MEASURE',
  DISCONNECT: 'DISCONNECT',
  P_MEASURE: 'P_MEASURE',
  PRINT_PREVIEW: 'PRINT_PREVIEW',
  WAIT_PRINT: 'WAIT_PRINT',
  TRANSFERRING: 'TRANSFERRING',
  PRINTING: 'PRINTING',
  PAUSED: 'PAUSED',
  RIP_FILE: 'RIP_FILE',
  WAIT_START: 'WAIT_START',
  CUTTING: 'CUTTING',
} as const;
/**
 * Values don't always repeat their keys: WORK is 'Work', DRAIN is 'drain' and ERROR is 'error', so
 * a comparison with the key's spelling misses them. PAUSE_PROCESS and PAUSED are two different
 * values.
 */
export type PROCESSING_EVENT = (typeof PROCESSING_EVENT)[keyof typeof PROCESSING_EVENT];

/**
 * FINISH holds 'Finish', not its key in capitals. None of these values is also a PROCESSING_EVENT,
 * so a step can't be compared with a state directly.
 */
export const PROCESSING_STEP_NAMES = {
  PREVIEW: 'PREVIEW',
  UPLOAD: 'UPLOAD',
  PROCESSING: 'PROCESSING',
  FINISH: 'Finish',
} as const;
export type PROCESSING_STEP_NAMES = (typeof PROCESSING_STEP_NAMES)[keyof typeof PROCESSING_STEP_NAMES];

/**
 * A numeric enum, unlike the constant objects around it: its values are numbers, and at run time
 * it also maps back, so that index 2 gives 'SIMULATE'. Listing its values therefore yields names
 * and numbers mixed.
 */
export enum QUERY_PROCESSING_PROGRESS_TYPE {
  /**
   * Zero is falsy, so a plain truth test can't tell this choice from an absent one; compare with
   * the member itself.
   */
  ACTIVE_QUERY = 0,
  PASSIVE_RECEPTION = 1,
  SIMULATE = 2,
}

export const BREAK_POINT_MODE = {
  COUNT: 'count',
  DISTANCE: 'distance',
} as const;
export type BREAK_POINT_MODE = (typeof BREAK_POINT_MODE)[keyof typeof BREAK_POINT_MODE];

/**
 * 'auto' is a value of PATH_PLANNING as well. The compiler lets that one string pass between the
 * two types, though they are separate choices.
 */
export const PROCESS_PATH = {
  AUTO: 'auto',
  LAYER: 'layer',
} as const;
export type PROCESS_PATH = (typeof PROCESS_PATH)[keyof typeof PROCESS_PATH];

/**
 * DEFAULT is a value of its own, not a second name for one of the other three, so code that
 * branches on the planning has four cases to cover.
 */
export const FILL_PLANNING = {
  GROUP: 'group',
  SEPARATE: 'separate',
  SMART: 'smart',
  DEFAULT: 'default',
} as const;
export type FILL_PLANNING = (typeof FILL_PLANNING)[keyof typeof FILL_PLANNING];

/**
 * The value of NO_SUPPORT is 'noSupport' in camel case, so changing the case of a key doesn't lead
 * to its value.
 */
export const PATH_PLANNING = {
  AUTO: 'auto',
  CUSTOM: 'custom',
  NO_SUPPORT: 'noSupport',
} as const;
export type PATH_PLANNING = (typeof PATH_PLANNING)[keyof typeof PATH_PLANNING];

export const SCAN_DIRECTION = {
  TOP_TO_BOTTOM: 'topToBottom',
  BOTTOM_TO_TOP: 'bottomToTop',
} as const;
export type SCAN_DIRECTION = (typeof SCAN_DIRECTION)[keyof typeof SCAN_DIRECTION];

/** Scan lines burn on every way of the head, or only from left to right. */
export const BITMAP_SCAN_MODE = {
  TO_AND_FRO: 'toAndFro',
  ONE_WAY: 'oneWay',
} as const;
export type BITMAP_SCAN_MODE = (typeof BITMAP_SCAN_MODE)[keyof typeof BITMAP_SCAN_MODE];

/** Round the rectangle of all that burns, or as tightly as a band would lie around it. */
export const FRAMING_MODE = {
  RECT: 'RECT',
  OUTLINE: 'OUTLINE',
} as const;
export type FRAMING_MODE = (typeof FRAMING_MODE)[keyof typeof FRAMING_MODE];

/** The measure entered for a rotary chuck. */
export const CATCH_MODE_TYPE = {
  DIAMETER: 'diameter',
  PERIMETER: 'perimeter',
} as const;
export type CATCH_MODE_TYPE = (typeof CATCH_MODE_TYPE)[keyof typeof CATCH_MODE_TYPE];

export const LASER_CYLINDER_TYPE = {
  ROLLER: 'roller',
  CATCH: 'catch',
} as const;
export type LASER_CYLINDER_TYPE = (typeof LASER_CYLINDER_TYPE)[keyof typeof LASER_CYLINDER_TYPE];

/**
 * Holds the same two strings as LASER_CYLINDER_TYPE, so the compiler treats the two types as one
 * and the same. A value added to only one of them ends that, and assignments from the wider to the
 * narrower stop compiling.
 */
export const ROTATE_MODE = {
  ROLLER: 'roller',
  CATCH: 'catch',
} as const;
export type ROTATE_MODE = (typeof ROTATE_MODE)[keyof typeof ROTATE_MODE];

export const DATA_SOURCE_EVENTS = {
  KNIFE_COMBINE_MATERIAL_TOAST: 'knifeCombineMaterialToast',
  UPDATE_FORM_DATA: 'updateFormData',
  UPDATE_PARAMETER_DATA: 'updateParameterData',
} as const;
export type DATA_SOURCE_EVENTS = (typeof DATA_SOURCE_EVENTS)[keyof typeof DATA_SOURCE_EVENTS];

export const MaterialType = {
  CUSTOMIZE: 'customize',
  OFFICIAL: 'official',
} as const;
export type MaterialType = (typeof MaterialType)[keyof typeof MaterialType];

/**
 * 'official' is also a value of MaterialType, where it stands beside 'customize' only. The two
 * types overlap in this string and in no other.
 */
export const MATERIAL_PLAN_TYPE = {
  OFFICIAL: 'official',
  BLUE: 'blue',
  RED: 'red',
  STANDARD: 'standard',
  LARGE: 'large',
  SMALLER: 'smaller',
  MAX: 'max',
} as const;
export type MATERIAL_PLAN_TYPE = (typeof MATERIAL_PLAN_TYPE)[keyof typeof MATERIAL_PLAN_TYPE];

/**
 * Has no type of the same name, unlike most constants here; `as const` still narrows the value to
 * the literal 'CANCEL'.
 */
export const ERROR_MESSAGE = { CANCEL: 'CANCEL' } as const;

/** How a machine is connected. */
export const CONNECT_TYPE = {
  ETH: 'ETH',
  WIFI: 'WIFI',
  SERIAL: 'SERIAL',
  USB: 'USB',
} as const;
export type CONNECT_TYPE = (typeof CONNECT_TYPE)[keyof typeof CONNECT_TYPE];

/**
 * Not to be mixed up with `platform` in HostEnvironment, which holds Node.js names such as
 * "win32"; none of those equals 'PC' or 'Mobile'.
 */
export const PlatForm = {
  PC: 'PC',
  Mobile: 'Mobile',
} as const;
export type PlatForm = (typeof PlatForm)[keyof typeof PlatForm];

export const DTDeviceMode = {
  P_IDLE: 'P_IDLE',
  P_SLEEP: 'P_SLEEP',
  P_CLEAN: 'P_CLEAN',
} as const;
export type DTDeviceMode = (typeof DTDeviceMode)[keyof typeof DTDeviceMode];

/**
 * The same object under a second name, not a copy: an entry added to DTDeviceMode shows up here
 * too. No type goes with this name, so annotations need DTDeviceMode.
 */
export const TjDeviceMode = DTDeviceMode;

export const MachineType = {
  LASER: 'LASER',
  PRINT: 'PRINT',
} as const;
export type MachineType = (typeof MachineType)[keyof typeof MachineType];

/** Operations of the native computation module that pages name. */
export const AlgorithmMethodEnum = {
  QRDecodeSync: 'QRDecodeSync',
  Yolo11DetSync: 'Yolo11DetSync',
} as const;
export type AlgorithmMethodEnum = (typeof AlgorithmMethodEnum)[keyof typeof AlgorithmMethodEnum];

/**
 * Labels are dotted keys, not words to show. Values are case-sensitive: 'grayscale' starts with a
 * small letter, the others with a capital. Those others are names of well-known dithering methods,
 * which render shades of grey as patterns of dots.
 */
export const bitmapModes = [
  { label: 'device.common.grayscale', value: 'grayscale' },
  { label: 'device.common.jarvis', value: 'Jarvis' },
  { label: 'device.common.bayer', value: 'Bayer' },
  { label: 'device.common.floyd', value: 'Floyd' },
  { label: 'device.common.stucki', value: 'Stucki' },
  { label: 'device.common.atkinson', value: 'Atkinson' },
  { label: 'device.common.sierra', value: 'Sierra' },
] as const;

/** Key of page storage: the user has seen that an exported SVG holds no text. */
export const EXPORT_SVG_NO_TEXT_TIPS = 'ExportSvgNoTextTips';
/**
 * Includes the dot, so it is appended to a bare name as it is: 'box' becomes 'box.kvx'.
 */
export const KVX_PROJECT_EXT = '.kvx';
