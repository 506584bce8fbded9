/** How a project's elements are processed: what panels change, project files keep and jobs are made of. */
import type { HoldingPoints } from './job-manifest';
import { MaterialType, type BITMAP_SCAN_MODE } from './processing';

/** All that our lasers can be told for one element. Powers are in percent, speeds in millimetres a second, lengths in millimetres. */
export interface LaserValues extends HoldingPoints {
  power?: number;
  /** Of grey pictures, in place of `power`. */
  powerMinMaxRange?: [lightest: number, black: number];
  speed?: number;
  /** Passes. */
  repeat?: number;
  /** Scan lines a centimetre. */
  density?: number;
  /** The same an inch, for those who don't know `density`. */
  dpi?: number;
  /** By the names of `bitmapModes`. */
  bitmapMode?: string;
  bitmapScanMode?: BITMAP_SCAN_MODE;
  enableKerf?: boolean;
  kerfDistance?: number;
  common_edge?: boolean;
}

/** All that is a number. How fast a machine can be, its package says; `dpi` follows `density`. */
type Ranged = Exclude<
  { [Name in keyof LaserValues]-?: number extends LaserValues[Name] ? Name : never }[keyof LaserValues],
  'speed' | 'dpi'
>;

/** What a laser's fields take: percent, passes, lines a centimetre, millimetres. Sets from files are held to it, too. */
export const LASER_SCOPES = {
  power: { min: 1, max: 100 },
  repeat: { min: 1, max: 20 },
  density: { min: 10, max: 500 },
  kerfDistance: { min: -2, max: 2 },
  breakPointCount: { min: 1, max: 50 },
  breakPointDistance: { min: 10, max: 1000 },
  breakPointSize: { min: 0.1, max: 10 },
  breakPointPower: { min: 0, max: 90 },
} satisfies Record<Ranged, { min: number; max: number }>;

/** By name; which there are is up to the machine's package. */
type Values = Record<string, any>;

/** How an element is processed in one way, e.g. cut, and where these values come from. */
export interface TypeParameters {
  /** "customize", "official", or the id of a saved scheme or of a material's own row. */
  materialType: string | number;
  planType: string;
  /** All values as they count now, within what the machine can do. They are made of the machine's and these two: */
  parameter: { customize?: Readonly<Values>; official?: Readonly<Values> };
  /** What a material has recommended last, though it may have gone since. */
  advised?: Values;
  /** What the user has set since. */
  own?: Values;
}

export type ElementParameters = {
  isFill: boolean;
  type: string;
  processingType: string;
  processHead?: string;
  /** By processing type; every type that the element may take has its own. */
  data: Record<string, TypeParameters>;
  processIgnore: boolean;
  /** How it is to be processed again where that can be done, unless `by`, which took the place, has been changed. */
  setAside?: { processingType: string; isFill: boolean; by: string };
};

/** Any material type but "official" means the user's own block; so does a recommendation that has not come yet. */
export const blockNameOf = (record?: TypeParameters): 'official' | 'customize' =>
  record?.materialType === MaterialType.OFFICIAL && record.parameter?.official ? 'official' : 'customize';

/** The values that count, as they are stored. */
export const activeBlockOf = (record?: TypeParameters): Readonly<Values> =>
  record?.parameter?.[blockNameOf(record)] ?? {};

/** What an element is processed with now: panels show it, and machines obey it. */
export function valuesInForce({ data, processingType }: ElementParameters): Values {
  const values = activeBlockOf(data?.[processingType]);
  // Some materials write it like the names of the other modes.
  return values.bitmapMode === 'Grayscale' ? { ...values, bitmapMode: 'grayscale' } : values;
}
