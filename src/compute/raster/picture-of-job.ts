/*
 * Turns a job element and the job's parameters into the settings of a scan. Direction and scan
 * mode come from the element where it has them, else from the parameters. `pictureOf` joins these
 * results with place, size and power into one `PictureJob`.
 */
import { join } from 'node:path';
import { DEFAULT_DPI, type JobElement, type JobParams } from '@/protocol/job-manifest';
import { BITMAP_SCAN_MODE, SCAN_DIRECTION } from '@/protocol/processing';
import { runUpFor, type ScanWay } from '../gcode/scan-lines';
import type { PictureJob } from './engrave-picture';

/**
 * An empty list and a dpi of 0 both fall back to the default; 254 dpi gives 10 lines per
 * millimetre.
 */
export const linesPerMillimetre = ({ dpi = [] }: JobElement): number => (dpi[0] || DEFAULT_DPI) / 25.4;

/** Tells viewers how far scan lines are apart, in millimetres. */
export const scanPitch = (lines: number): number => Number((1 / lines).toFixed(4));

export const isUpwards = ({ scanDirection }: JobElement, params: JobParams): boolean =>
  (scanDirection ?? params.scanDirection) === SCAN_DIRECTION.BOTTOM_TO_TOP;

export const scanWay = (element: JobElement, { area, acceleration, ...params }: JobParams): ScanWay => ({
  overscan: element.overDist ?? runUpFor(element.speed, acceleration),
  left: area?.x,
  right: area && area.x + area.width,
  isOneWay: (element.bitmapScanMode ?? params.bitmapScanMode) === BITMAP_SCAN_MODE.ONE_WAY,
});

/** How an element's picture is engraved, whatever it lies on. */
export const pictureOf = (element: JobElement, params: JobParams, folder: string): PictureJob => {
  const { filename, x = 0, y = 0, cWidth = 0, cHeight = 0, bitmapMode } = element;
  // A range replaces the element's own power: [10, 60] burns black with 60. Without one, the
  // lightest is 0.
  const [lightest, black] = element.powerMinMaxRange ?? [0, element.power];
  return {
    ...scanWay(element, params),
    file: join(folder, filename),
    x: x + (params.offset?.x ?? 0),
    y: y + (params.offset?.y ?? 0),
    width: cWidth,
    height: cHeight,
    linesPerMillimetre: linesPerMillimetre(element),
    isUpwards: isUpwards(element, params),
    lightest,
    power: black,
    bitmapMode,
  };
};
