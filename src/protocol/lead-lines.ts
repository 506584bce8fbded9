/** Short ways by which a cut begins beside an outline: what the editor and a machine's package say of them. */

export enum TangentLineType {
  INSIDE = 0,
  OUTSIDE = 1,
}

/** How the manual tool works on the drawing. */
export enum ManualModeType {
  DRAW = 'DRAW',
  CLEAR = 'CLEAR',
}

/** Why lead lines could not be made, or not all of them. */
export const ErrorCode = {
  HAS_NO_CLOSE_PATH: -1,
  ILLEGAL_TYPE: -2,
  HAS_FAIL_LINE: -3,
  HAS_COM_EDGE_ELE: -4,
  ALL_DISPLAY_UNCLOSED: -5,
  DISPLAY_GENERATOR_FAIL: -6,
  ILLEGAL_TYPE_BITMAP: 'ILLEGAL_TYPE_BITMAP',
} as const;
export type ErrorCode = (typeof ErrorCode)[keyof typeof ErrorCode];

/** The lead lines of one element. */
export interface LeadLineEntry {
  id: string;
  tangentLineData: {
    id: string;
    /** As it is drawn, in millimetres of the canvas. */
    path?: string;
    [field: string]: unknown;
  }[];
}

interface Recording {
  needRecord?: boolean;
}

export interface LeadLineAnswer {
  /** 0 or nothing for success. */
  code?: ErrorCode | 0;
  /** The elements that have got lead lines; for `HAS_FAIL_LINE` the lines that are in the way of something. */
  data?: { id: string; groupTag?: string }[];
}

/** Offered by packages of machines that cut sheets. */
export interface LeadLineService {
  generateAuto(
    ids: string[],
    settings: { tangentLineType: TangentLineType; length: number },
    options?: Recording,
  ): Promise<LeadLineAnswer>;
  /** Those that can't be cut as they are. */
  checkTangentLine(request: { displays: { id: string }[] }): Promise<LeadLineEntry[] | undefined>;
  /** Answers those that are still wrong. */
  autoRepair(displays: { id: string }[], options?: Recording): Promise<LeadLineEntry['tangentLineData'] | undefined>;
  /** Shows these in the colour, or in one that warns; an empty list ends that. */
  changeLineColor(ids: string[], color?: string): void;
  isExitTangentLine(ids: string[]): boolean;
  removeTangentLine(ids: string[], options?: Recording): void;
  updateTangentLineEditMode(mode: ManualModeType, options?: Recording): void;
  finishCurMode(options?: Recording): void;
  getTangentLineDataById(ids: string[]): LeadLineEntry[];
}
