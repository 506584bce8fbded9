import { machinePower, type Plotter } from '../gcode/gcode-writer';
import { ScanLinePlotter } from '../gcode/scan-lines';
import { readPicture } from './read-picture';

export interface PictureJob {
  file: string;
  x: number;
  y: number;
  width: number;
  height: number;
  linesPerMillimetre: number;
  overscan: number;
  /** Of black, in percent. */
  power: number;
}

/** Draws a picture line by line: the darker, the stronger. */
export const engravePicture = async (plotter: Plotter, job: PictureJob): Promise<void> => {
  const { file, x, y, width, height, linesPerMillimetre, overscan } = job;
  if (!(width > 0 && height > 0 && linesPerMillimetre > 0)) throw new Error(`"${file}" has no size.`);
  const count = (length: number) => Math.max(1, Math.round(length * linesPerMillimetre));
  const picture = await readPicture(file, count(width), count(height));
  const [column, line] = [width / picture.width, height / picture.height];

  const black = machinePower(job.power);
  const powerOf = Uint16Array.from({ length: 256 }, (_, grey) => Math.round((black * (255 - grey)) / 255));
  const edges = new Float64Array(picture.width + 1);
  const powers = new Uint16Array(picture.width);
  const scan = new ScanLinePlotter(plotter, overscan);

  for await (const { top, height: rows, pixels } of picture.rows()) {
    for (let row = 0; row < rows; row++) {
      const start = row * picture.width;
      let runs = 0;
      let last = -1;
      for (let at = 0; at < picture.width; at++) {
        const power = powerOf[pixels[start + at]!]!;
        if (power === last) continue;
        edges[runs] = x + at * column;
        powers[runs++] = last = power;
      }
      edges[runs] = x + width;
      scan.draw({ y: y + (top + row + 0.5) * line, edges, powers, count: runs });
    }
  }
};
