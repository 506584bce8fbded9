/**
 * `manifest.json` of a job folder: what device extensions write and the computations read.
 * Lengths are millimetres in the work area, x to the right and y downwards.
 */
export interface JobManifest {
  params?: JobParams;
  /** Worked through by rising `layer_id`. */
  elements: JobElement[];
  /** G-code before and after the whole job. */
  head?: string;
  tail?: string;
}

export interface JobParams {
  /** Moves every element. */
  offset?: { x: number; y: number };
  /** Merged into the settings of the G-code's first line: machine id, work-area size, drawing axes. */
  gc?: Record<string, unknown>;
  /** Curved jobs: files of the surface or cylinder description, relative to the folder. */
  surfacePath?: string;
  cylJsonPath?: string;
  /** The highest position of the head. */
  z_max?: number;
  useSameArc?: boolean;
}

export interface JobElement {
  layer_id: number;
  /** "Vector" follows the lines of an SVG file, "Fill" hatches its areas; anything else is a picture. */
  type: string;
  /** Relative to the folder. SVG files are in millimetres. */
  filename: string;
  /** In percent. */
  power: number;
  /** In millimetres a minute. */
  speed: number;
  /** Passes, 1 when absent. */
  repeat?: number;
  /** Place and size of a picture. */
  x?: number;
  y?: number;
  cWidth?: number;
  cHeight?: number;
  /** How far the head runs past both ends of a scan line, to keep its speed over the material. */
  overDist?: number;
  /** Scan lines an inch, first across the lines. */
  dpi?: number[];
  /** G-code before this element. */
  head?: string;
  /** Written as the settings of this element's block of moves. */
  blockConfig?: Record<string, unknown>;
}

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

export const DEFAULT_DPI = 254;
