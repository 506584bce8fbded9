/**
 * `manifest.json` of a job folder: what device extensions write and the computation reads, and what it answers.
 * Lengths are millimetres in the work area, x to the right and y downwards; powers are in percent, speeds in
 * millimetres a minute. Settings that bear the name of a processing parameter take its value as it stands.
 */
import type { BITMAP_SCAN_MODE, BREAK_POINT_MODE, FILL_PLANNING, FRAMING_MODE, SCAN_DIRECTION } from './processing';

export interface JobManifest {
  params?: JobParams;
  /** Worked through by rising `layer_id`. */
  elements: JobElement[];
  /** G-code before and after the whole job. */
  head?: string;
  tail?: string;
}

export interface JobParams extends ScanSettings {
  /** Moves every element. */
  offset?: { x: number; y: number };
  /** Where the head may go, after the offset. A job that burns outside is refused; run-ups end at the edge. */
  area?: JobBounds;
  /** In millimetres a second, each second. Run-ups and the duration follow from it. */
  acceleration?: number;
  /** How fast the head goes where nothing burns. */
  travelSpeed?: number;
  /** False cuts outlines in the order of the drawing, each after what lies inside it; else the way is kept short. */
  greedyTsp?: boolean;
  framing?: FramingSettings;
  /** Merged into the settings of the G-code's first line: machine id, work-area size, drawing axes. */
  gc?: Record<string, unknown>;
  /** Flat jobs: where the head has to stand. Without it, it stays as high as the job before has left it. */
  height?: number;
  /** Curved jobs: files of the surface or cylinder description, relative to the folder. */
  surfacePath?: string;
  /** Which workpiece that was: the job isn't for any other one. */
  measured?: string;
  cylJsonPath?: string;
  /** The highest position of the head. */
  z_max?: number;
  useSameArc?: boolean;
}

/** How areas and pictures are scanned. What an element says wins over what the job says. */
export interface ScanSettings {
  /** To and fro unless told. */
  bitmapScanMode?: BITMAP_SCAN_MODE;
  /** From top to bottom unless told. */
  scanDirection?: SCAN_DIRECTION;
  /** Which filled areas are scanned together. */
  fillPlanning?: FILL_PLANNING;
}

/** How the head shows where the job will lie. */
export interface FramingSettings {
  /** Round the rectangle unless told. */
  mode?: FRAMING_MODE;
  /** 0, the beam stays off, unless told. */
  power?: number;
  /** The travelling speed unless told. */
  speed?: number;
  /** Rounds, 1 when absent. */
  repeat?: number;
  /** Where a built job's framing goes, relative to the folder. `genFramingSync` writes it alone, to `outputFile`. */
  filename?: string;
}

export interface JobElement extends ScanSettings, HoldingPoints {
  layer_id: number;
  /** "Vector" follows the lines of an SVG file, "Fill" hatches its areas; anything else is a picture. */
  type: string;
  /** Relative to the folder. SVG files are in millimetres. */
  filename: string;
  /** Of lines and areas, and of what is black in pictures. */
  power: number;
  /** Grey pictures: from the power of what is lightest, but not white, to that of black. In place of `power`. */
  powerMinMaxRange?: [lightest: number, black: number];
  /** Pictures: how greys become dots of full power, by the names of `bitmapModes`. Greys unless told. */
  bitmapMode?: string;
  speed: number;
  /** Passes, 1 when absent. */
  repeat?: number;
  /** Place and size of a picture. */
  x?: number;
  y?: number;
  cWidth?: number;
  cHeight?: number;
  /**
   * How far the head runs past both ends of a scan line, to keep its speed over the material. Without it, as far as the
   * acceleration asks.
   */
  overDist?: number;
  /** Scan lines an inch, first across the lines. */
  dpi?: number[];
  /**
   * Width of the cut, of all that is cut through, also where it is 0. Closed outlines move by half of it, so that parts
   * and their holes keep the size that was drawn, whichever elements they belong to; below 0, parts become smaller.
   */
  kerf?: number;
  /** Outlines: where one lies on another of the same layer, the material is cut once. */
  common_edge?: boolean;
  /** Ways to begin beside an outline, as x0, y0, x1, y1, …: each ends on one, which is cut from there. */
  leadIns?: number[][];
  /** G-code before this element. What it sets holds until another one, also after the job. */
  head?: string;
  /** Written as the settings of this element's block of moves. */
  blockConfig?: Record<string, unknown>;
}

/** Short stretches of closed outlines that hold the part in its sheet. */
export interface HoldingPoints {
  enableBreakPoint?: boolean;
  breakPointMode?: BREAK_POINT_MODE;
  /** On each outline. */
  breakPointCount?: number;
  /** From one to the next. */
  breakPointDistance?: number;
  /** Length of one. */
  breakPointSize?: number;
  /** 0 unless told. */
  breakPointPower?: number;
}

export interface JobBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What `genGCode` answers. Everything is read off the same moves that stand in the file. */
export interface JobResult {
  /** 0 for success. */
  code: number;
  /** The written file; empty after a failure. */
  gcode: string;
  msg: string;
  /** In bytes. */
  fileSize?: number;
  /** Of all that burns. */
  bounds?: JobBounds;
  /** In seconds, with the time that the head needs to gain and lose speed. */
  duration?: number;
  /** How many lines are done after how many seconds, both in turn. */
  pace?: number[];
  /** The corners of the way that framing takes. */
  framing?: [x: number, y: number][];
  /** Why a job was refused that could be read: it burns outside the work area, or nothing. */
  reason?: JobRefusal;
}

export type JobRefusal = 'outsideArea' | 'nothingBurns';

export const DEFAULT_DPI = 254;

/** Heights measured on a material: points of a grid, or scattered ones. */
export type SurfaceDescription = SurfacePoint[] | { points: SurfacePoint[] };
export interface SurfacePoint {
  x: number;
  y: number;
  z: number;
}

/** A body in the rotary attachment: one diameter, or the radius at places along the axis. */
export interface CylinderDescription {
  diameter?: number;
  profile?: { x: number; r: number }[];
}
