import { neighbours } from '@/project/neighbours';

export const MIN_VALUE = 1;
export const MAX_VALUE = 5000;

export enum SheetType {
  /** What a photo of the work area shows of it. */
  CUSTOMER = 'CUSTOMER',
  NORMAL = 'NORMAL',
}

export interface NestingSettings {
  /** Millimetres, like the height and the space between parts. */
  width: number;
  height: number;
  /** Parts may touch each other. */
  commonBounds: boolean;
  space: number;
  enableRotate: boolean;
  /** Members of groups are placed one by one. */
  breakUp: boolean;
  /** What lies inside a part stays there. */
  includeIsOne: boolean;
  /** Tells what of the sheet is free. */
  regionsFile: string;
  sheetType: SheetType;
  /** A new photo is taken each time. */
  forceUpdBg: boolean;
  /** Where the sheet begins in the work area. */
  getStartPos(): { x: number; y: number } | undefined;
}

export const DEFAULT_LASER_SMART_COMPOSING_ARGS: Readonly<NestingSettings> = {
  width: 600,
  height: 600,
  commonBounds: true,
  space: 1,
  enableRotate: true,
  breakUp: false,
  includeIsOne: true,
  regionsFile: '',
  sheetType: SheetType.CUSTOMER,
  forceUpdBg: true,
  getStartPos: () => undefined,
};

export const DEFAULT_PRINT_SMART_COMPOSING_ARGS: Readonly<NestingSettings> = {
  width: 356,
  height: 460,
  commonBounds: false,
  space: 10,
  enableRotate: false,
  breakUp: false,
  includeIsOne: false,
  regionsFile: '',
  sheetType: SheetType.NORMAL,
  forceUpdBg: false,
  getStartPos: () => neighbours.device.ext?.getPrintAvailableArea?.() ?? undefined,
};
