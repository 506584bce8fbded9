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

/** Where pixels end that burn alike, from one of them on. */
const endOfStretch = (pixels: Uint8Array, from: number, end: number): number => {
  const isWhite = pixels[from] === WHITE;
  let [darkest, brightest] = [pixels[from], pixels[from]];
  for (let at = from + 1; at < end; at++) {
    // White isn't burned, and doesn't fade what is.
    if ((pixels[at] === WHITE) !== isWhite) return at;
    darkest = Math.min(darkest, pixels[at]);
    brightest = Math.max(brightest, pixels[at]);
    if (brightest - darkest > ALIKE) return at;
  }
  return end;
};

const meanOf = (pixels: Uint8Array, from: number, end: number): number => {
  let sum = 0;
  for (let at = from; at < end; at++) sum += pixels[at];
  return sum / (end - from);
};

/** A line of pixels, divided into stretches that burn alike. */
class GreyLine {
  readonly stretches: { edges: Float64Array; powers: Uint16Array; count: number };

  constructor(
    columns: number,
    private readonly place: { x: number; width: number },
    private readonly powerOf: (grey: number) => number,
  ) {
    this.stretches = { edges: new Float64Array(columns + 1), powers: new Uint16Array(columns), count: 0 };
  }

  /** The line that begins there among the pixels. */
  read(pixels: Uint8Array, start: number): void {
    const { edges, powers } = this.stretches;
    const { x, width } = this.place;
    const column = width / powers.length;
    const end = start + powers.length;
    let count = 0;
    for (let from = start; from < end; count++) {
      const next = endOfStretch(pixels, from, end);
      edges[count] = x + (from - start) * column;
      powers[count] = Math.round(this.powerOf(meanOf(pixels, from, next)));
      from = next;
    }
    edges[count] = x + width;
    this.stretches.count = count;
  }
}

/** Black burns with the power that is set, what is hardly darker than white with the lightest one. */
const powersFor = ({ power, lightest: least = 0 }: PictureJob) => {
  const black = machinePower(power);
  const lightest = Math.min(black, machinePower(least));
  return (grey: number) => (grey === WHITE ? 0 : lightest + (black - lightest) * ((WHITE - grey) / WHITE));
};

/** Draws a picture line by line: the darker, the stronger. */
export const engravePicture = async (plotter: Plotter, job: PictureJob): Promise<void> => {
  const { file, y, width, height, linesPerMillimetre, isUpwards, bitmapMode } = job;
  if (!(width > 0 && height > 0 && linesPerMillimetre > 0)) throw new Error(`"${file}" has no size.`);
  const count = (length: number) => Math.max(1, Math.round(length * linesPerMillimetre));
  const picture = await readPicture(file, count(width), count(height), { mode: bitmapMode });
  const pitch = height / picture.height;
  const line = new GreyLine(picture.width, job, powersFor(job));
  const scan = new ScanLinePlotter(plotter, job);
  for await (const { top, height: rows, pixels } of picture.rows(isUpwards)) {
    for (let step = 0; step < rows; step++) {
      const row = isUpwards ? rows - 1 - step : step;
      line.read(pixels, row * picture.width);
      scan.draw({ y: y + (top + row + 0.5) * pitch, ...line.stretches });
    }
  }
};
