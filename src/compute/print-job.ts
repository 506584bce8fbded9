import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import writeFileAtomic from 'write-file-atomic';

interface PrintRequest {
  /** Holds `colour.png`, and `white.png` with black wherever ink goes. */
  inputDir: string;
  outputDir: string;
  /** Where the pictures lie on the film, in mm. */
  area: { x: number; y: number; width: number; height: number };
  /** How often the head passes over each place. */
  passes: number;
  /** Of the head, in mm/min. */
  speed: number;
}

/** Height in mm of what the head prints in one pass. */
const BAND = 25;
const LETTERS_A_LINE = 2000;
const limits = { limitInputPixels: false } as const;

/** For each band the first and the last column with ink, or nothing. */
async function findInk(file: string, bandRows: number): Promise<([number, number] | undefined)[]> {
  const { data, info } = await sharp(file, limits).greyscale().raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const bands: ([number, number] | undefined)[] = Array.from({ length: Math.ceil(height / bandRows) });
  for (let row = 0; row < height; row++) {
    const at = Math.floor(row / bandRows);
    for (let column = 0; column < width; column++) {
      if (data[(row * width + column) * channels]! > 127) continue;
      const [first, last] = bands[at] ?? [column, column];
      bands[at] = [Math.min(first, column), Math.max(last, column)];
    }
  }
  return bands;
}

const inComments = async (name: string, file: string) => {
  const text = (await readFile(file)).toString('base64');
  const lines = text.match(new RegExp(`.{1,${LETTERS_A_LINE}}`, 'g')) ?? [];
  return lines.map(line => `;${name} ${line}`);
};

/** The way of the print head over the film; the pictures travel in the same file, as comments. */
export const writePrintJob = async ({ inputDir, outputDir, area, passes, speed }: PrintRequest) => {
  try {
    const [colour, white] = [join(inputDir, 'colour.png'), join(inputDir, 'white.png')];
    const { height = 1 } = await sharp(white, limits).metadata();
    const scale = height / area.height;
    const bandRows = Math.max(1, Math.round((BAND / passes) * scale));
    const bands = await findInk(white, bandRows);
    const moves: string[] = [];
    let length = 0;
    for (const [index, ink] of bands.entries()) {
      if (!ink) continue;
      const y = area.y + ((index + 0.5) * bandRows) / scale;
      const [from, to] = [area.x + ink[0] / scale, area.x + (ink[1] + 1) / scale];
      // The head prints both ways.
      const [start, end] = index % 2 ? [to, from] : [from, to];
      moves.push(`G0X${start.toFixed(3)}Y${y.toFixed(3)}S0`, `G1X${end.toFixed(3)}F${speed}S1000`);
      length += 2 * (to - from);
    }
    if (!moves.length) return { code: -1, reason: 'nothingBurns', msg: 'There is no ink in these pictures.' };
    const pictures = [...(await inComments('colour', colour)), ...(await inComments('white', white))];
    const file = join(outputDir, 'print.gcode');
    const text = [...pictures, 'G90', ...moves, 'G0S0', ''].join('\n');
    await writeFileAtomic(file, text);
    return { code: 0, file, fileSize: text.length, duration: (length / speed) * 60 };
  } catch (error) {
    return { code: -1, msg: error instanceof Error ? error.message : String(error) };
  }
};
