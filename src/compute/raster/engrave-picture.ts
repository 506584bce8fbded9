import { machinePower, type Plotter } from '../gcode/gcode-writer';
import { ScanLinePlotter, type ScanWay } from '../gcode/scan-lines';
import { readPicture } from './read-picture';

export interface PictureJob extends ScanWay {
  file: string;
  x: number;
  y: number;
  width: number;
  height: number;
  linesPerMillimetre: number;
  isUpwards?: boolean;
  /** Of black, in percent. */
  power: number;
  /** Of what is hardly darker than white, in percent. */
  lightest?: number;
  /** Dots in place of greys. */
  bitmapMode?: string;
}

const WHITE = 255;
/** Neighbours whose greys differ by no more than this burn with their mean: the eye sees no difference. */
const ALIKE = 4;

/** Draws a picture line by line: the darker, the stronger. */
export const engravePicture = async (plotter: Plotter, job: PictureJob): Promise<void> => {
  const { file, x, y, width, height, linesPerMillimetre, isUpwards, bitmapMode } = job;
  if (!(width > 0 && height > 0 && linesPerMillimetre > 0)) throw new Error(`"${file}" has no size.`);
  const count = (length: number) => Math.max(1, Math.round(length * linesPerMillimetre));
  const picture = await readPicture(file, count(width), count(height), { mode: bitmapMode });
  const [column, line] = [width / picture.width, height / picture.height];

  const black = machinePower(job.power);
  const lightest = Math.min(black, machinePower(job.lightest ?? 0));
  const edges = new Float64Array(picture.width + 1);
  const powers = new Uint16Array(picture.width);
  const scan = new ScanLinePlotter(plotter, job);

  for await (const { top, height: rows, pixels } of picture.rows(isUpwards)) {
    for (let step = 0; step < rows; step++) {
      const row = isUpwards ? rows - 1 - step : step;
      const start = row * picture.width;
      let runs = 0;
      for (let at = 0; at < picture.width; runs++) {
        const first = at;
        let darkest = pixels[start + at];
        let brightest = darkest;
        let sum = darkest;
        for (at++; at < picture.width; at++) {
          const grey = pixels[start + at];
          // White isn't burned, and doesn't fade what is.
          if ((grey === WHITE) !== (darkest === WHITE)) break;
          if (grey < darkest) {
            if (brightest - grey > ALIKE) break;
            darkest = grey;
          } else if (grey > brightest) {
            if (grey - darkest > ALIKE) break;
            brightest = grey;
          }
          sum += grey;
        }
        edges[runs] = x + first * column;
        const depth = (WHITE - sum / (at - first)) / WHITE;
        powers[runs] = depth === 0 ? 0 : Math.round(lightest + (black - lightest) * depth);
      }
      edges[runs] = x + width;
      scan.draw({ y: y + (top + row + 0.5) * line, edges, powers, count: runs });
    }
  }
};
