import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import { replaceFile } from '@/host/files/replace-file';
import { Pace } from './measure/pace';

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
  /** How much ink goes on, 0 to 1 of what the head can give. */
  ink?: { colour: number; white: number };
  /** By so many pixels the white ink stays within its outline, so that none shows beside the colours. */
  whiteInset?: number;
  /** How far each pass blends into the next, in percent. */
  feathering?: number;
  /** Drops an inch, along and across the head's way. */
  dpi?: [number, number];
}

/** Height in mm of what the head prints in one pass. */
const BAND = 25;
/** The part of a pass that the next one prints once more where they blend fully. */
const BLENDED = 0.2;
const LETTERS_A_LINE = 2000;
const limits = { limitInputPixels: false } as const;

/** The first and the last column with ink of any kind in one band, if there is any. */
type InkSpan = [first: number, last: number] | undefined;

async function findInk(colour: string, white: Buffer, bandRows: number): Promise<InkSpan[]> {
  const { data, info } = await sharp(white, limits).greyscale().raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const paint = await sharp(colour, limits).ensureAlpha().extractChannel('alpha').raw().toBuffer();
  const bands: InkSpan[] = Array.from({ length: Math.ceil(height / bandRows) });
  for (let row = 0; row < height; row++) {
    const at = Math.floor(row / bandRows);
    for (let column = 0; column < width; column++) {
      const pixel = row * width + column;
      if (data[pixel * channels] > 127 && !paint[pixel]) continue;
      const [first, last] = bands[at] ?? [column, column];
      bands[at] = [Math.min(first, column), Math.max(last, column)];
    }
  }
  return bands;
}

/** Ink keeps so many pixels away from any place that has less of it, and from the edge: beyond it there is none. */
async function drawIn(picture: Sharp, by: number): Promise<Sharp> {
  const room = { top: by, bottom: by, left: by, right: by, background: 'white' };
  const grey = picture.extend(room).greyscale().toColourspace('b-w').raw();
  const { data, info } = await grey.toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const reach = 2 * by + 1;
  // Each pixel takes the lightest of those that follow it; the room before them brings that back to their middle.
  for (const step of [channels, channels * width])
    for (let seen = 1; seen < reach;) {
      const further = Math.min(seen, reach - seen);
      const ahead = further * step;
      for (let at = 0; at + ahead < data.length; at++) if (data[at + ahead] > data[at]) data[at] = data[at + ahead];
      seen += further;
    }
  const whole = sharp(data, { ...limits, raw: { width, height, channels } });
  return whole.extract({ left: 0, top: 0, width: width - 2 * by, height: height - 2 * by }).toColourspace('srgb');
}

/** Less ink leaves more of the white below it. */
const thin = (picture: Sharp, part: number) => (part < 1 ? picture.linear(part, 255 * (1 - part)) : picture);

const inComments = (name: string, content: Buffer) => {
  const lines = content.toString('base64').match(new RegExp(`.{1,${LETTERS_A_LINE}}`, 'g')) ?? [];
  return lines.map(line => `;${name} ${line}`);
};

/** The way of the head over the ink of each band. */
interface Way {
  moves: string[];
  /** Of all passes, in mm. */
  length: number;
  /** After so many moves, the head has gone so many mm. */
  passesDone: [moves: number, length: number][];
}

function planWay(bands: readonly InkSpan[], bandRows: number, scale: number, { area, speed }: PrintRequest): Way {
  const way: Way = { moves: [], length: 0, passesDone: [] };
  for (const [index, span] of bands.entries()) {
    if (!span) continue;
    const y = area.y + ((index + 0.5) * bandRows) / scale;
    const [from, to] = [area.x + span[0] / scale, area.x + (span[1] + 1) / scale];
    // The head prints both ways.
    const [start, end] = index % 2 ? [to, from] : [from, to];
    way.moves.push(`G0X${start.toFixed(3)}Y${y.toFixed(3)}S0`, `G1X${end.toFixed(3)}F${speed}S1000`);
    way.length += 2 * (to - from);
    way.passesDone.push([way.moves.length, way.length]);
  }
  return way;
}

/** The lines before the way take no time, though they are most of the file: they hold the pictures. */
function findPace({ moves, length, passesDone }: Way, linesBefore: number, secondsFor: (length: number) => number) {
  const pace = new Pace();
  pace.note(linesBefore, 0);
  for (const [count, gone] of passesDone) pace.note(linesBefore + count, secondsFor(gone));
  return pace.until(linesBefore + moves.length + 1, secondsFor(length));
}

/** White wherever no ink goes, and drawn in. */
async function readWhite({ inputDir, whiteInset = 0 }: PrintRequest): Promise<Buffer> {
  const whole = sharp(join(inputDir, 'white.png'), limits).flatten({ background: 'white' }).toColourspace('srgb');
  const white = whiteInset > 0 ? await drawIn(whole, Math.round(whiteInset)) : whole;
  return white.png().toBuffer();
}

/** The way of the print head over the film; the pictures travel in the same file, as comments. */
export const writePrintJob = async (request: PrintRequest) => {
  const { inputDir, outputDir, area, passes, speed, dpi } = request;
  const { ink = { colour: 1, white: 1 }, feathering = 0 } = request;
  try {
    const colour = join(inputDir, 'colour.png');
    const white = await readWhite(request);
    const { height = 1 } = await sharp(white, limits).metadata();
    const scale = height / area.height;
    const advance = (BAND / passes) * (1 - (BLENDED * feathering) / 100);
    const bandRows = Math.max(1, Math.round(advance * scale));
    const way = planWay(await findInk(colour, white, bandRows), bandRows, scale, request);
    if (!way.moves.length) return { code: -1, reason: 'nothingBurns', msg: 'There is no ink in these pictures.' };
    const [colourInk, whiteInk] = await Promise.all([
      thin(sharp(colour, limits), ink.colour).png().toBuffer(),
      thin(sharp(white, limits), ink.white).png().toBuffer(),
    ]);
    const pictures = [...inComments('colour', colourInk), ...inComments('white', whiteInk)];
    const head = [`;print ${JSON.stringify({ passes, feathering, dpi })}`, ...pictures, 'G90'];
    const text = [...head, ...way.moves, 'G0S0', ''].join('\n');
    const file = join(outputDir, 'print.gcode');
    await replaceFile(file, text);
    const secondsFor = (length: number) => (length / speed) * 60;
    const pace = findPace(way, head.length, secondsFor);
    return { code: 0, file, fileSize: text.length, duration: secondsFor(way.length), pace };
  } catch (error) {
    return { code: -1, msg: error instanceof Error ? error.message : String(error) };
  }
};
