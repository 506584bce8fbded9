/*
 * Makes and alters pictures with sharp. Existing pictures pass through `work`, which renders a
 * list of steps one by one; the restyling, the relief and the sharpening are such lists.
 * `drawWords` instead composes an SVG from seeded random numbers, so that equal input gives an
 * equal drawing, and has sharp render it. `findSubject` reads raw pixels and compares them with
 * the colour of the picture's edge to get a mask.
 */
import sharp, { type Sharp } from 'sharp';
import { asText } from './html';

type Bytes = Uint8Array;
type Step = (image: Sharp) => Sharp;

/** One step after the other: a single pipeline would bring them into an order of its own. */
async function work(picture: Bytes, ...steps: Step[]): Promise<Buffer> {
  let result = Buffer.from(picture);
  // PNG between the steps loses nothing, so many steps do not wear the picture down.
  for (const step of steps) result = await step(sharp(result)).png().toBuffer();
  return result;
}

/**
 * Removes transparency first; otherwise a later `negate` would invert the alpha channel as well.
 */
const onWhite: Step = image => image.flatten({ background: '#fff' }).toColourspace('srgb');
/**
 * The weights add up to 0 (8 - 8), so an even area turns black and only changes of brightness
 * remain.
 */
const findEdges: Step = image =>
  image.greyscale().convolve({ width: 3, height: 3, kernel: [-1, -1, -1, -1, 8, -1, -1, -1, -1] });
/**
 * Edges come out bright on black, are made eight times stronger and then inverted to dark lines on
 * white. The blur before them keeps fine noise from becoming lines.
 */
const drawLines: Step[] = [
  onWhite,
  image => image.blur(1.2),
  findEdges,
  image => image.linear(8, 0),
  image => image.negate(),
];

/** Twice as many pixels a side, with clearer edges. */
export async function sharpen(picture: Bytes): Promise<Buffer> {
  // The size must be read beforehand, because `resize` takes target pixels and not a factor.
  const { width = 1, height = 1 } = await sharp(picture).metadata();
  return work(picture, image => image.resize(2 * width, 2 * height, { kernel: 'lanczos3' }).sharpen({ sigma: 1.6 }));
}

/** Each way to restyle a picture. */
export const STYLES: Record<string, (picture: Bytes) => Promise<Buffer>> = {
  lines: picture => work(picture, ...drawLines),
  // `normalise` stretches the contrast first, so the fixed threshold of 120 also suits pale or
  // dark pictures.
  ink: picture => work(picture, onWhite, image => image.greyscale().normalise().blur(1).threshold(120)),
  async poster(picture) {
    const soft = await work(picture, onWhite, image => image.median(7));
    // Six colours without dithering leave flat patches; the median before it removes small specks
    // that would break them up.
    return sharp(soft).png({ palette: true, colours: 6, dither: 0 }).toBuffer();
  },
  charcoal: picture =>
    work(
      picture,
      onWhite,
      image => image.greyscale().normalise(),
      image => image.linear(1.3, -20).sharpen({ sigma: 4 }),
    ),
  pastel: picture => work(picture, onWhite, image => image.blur(3).modulate({ brightness: 1.15, saturation: 0.6 })),
  async mosaic(picture) {
    const { width = 1, height = 1 } = await sharp(picture).metadata();
    // A picture 250 wide shrinks to 16 columns, since 250 / 16 = 15.6 is rounded up; this also
    // keeps at least one pixel for tiny pictures. Enlarging with `nearest` turns the pixels into
    // hard blocks. The two resizes need separate steps, as one sharp pipeline keeps just one of
    // them.
    const size = [Math.ceil(width / 16), Math.ceil(height / 16)] as const;
    return work(
      picture,
      onWhite,
      image => image.resize(...size),
      image => image.resize(width, height, { kernel: 'nearest' }),
    );
  },
};

export const sketch = STYLES.lines;

/** Grey for the depth; dark is deep unless turned round. */
export const makeRelief = (picture: Bytes, isInverted: boolean): Promise<Buffer> =>
  work(
    picture,
    onWhite,
    image => image.greyscale().blur(4).normalise(),
    image => (isInverted ? image.negate() : image),
  );

// ---- pictures of words

const PALETTES = [
  ['#1d3557', '#457b9d', '#e63946', '#f1a208'],
  ['#264653', '#2a9d8f', '#e9c46a', '#e76f51'],
  ['#3a0ca3', '#7209b7', '#f72585', '#4cc9f0'],
  ['#283618', '#606c38', '#dda15e', '#bc6c25'],
];

/** The same numbers for the same seed. */
function randomNumbers(seed: number): () => number {
  // Reduces the seed to 32 bits, so callers may pass larger numbers, such as a seed plus an index.
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    // Lies from 0 up to but not including 1, so `Math.floor(random() * length)` is a valid index.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Short lines of words. */
function wrap(text: string, longest = 24): string[] {
  // Starts with an empty line so that there is a last line to extend; empty text therefore gives
  // one empty line, not none.
  const lines = [''];
  for (const word of text.split(/\s+/)) {
    const longer = `${lines.at(-1)} ${word}`.trim();
    // A word that is too long by itself stays whole. The second condition puts it on an empty
    // first line instead of leaving that line blank.
    if (longer.length > longest && lines.at(-1)) lines.push(word);
    else lines[lines.length - 1] = longer;
  }
  // Words beyond the third line are dropped.
  return lines.slice(0, 3);
}

export interface WordPicture {
  words: string;
  seed: number;
  width: number;
  height: number;
  /** Black shapes only, which can be traced well. */
  isBlack?: boolean;
}

/** A rosette that grows from the seed, with the words below it. */
export function drawWords({ words, seed, width, height, isBlack = false }: WordPicture): Promise<Buffer> {
  const random = randomNumbers(seed);
  // The order of the calls to `random` decides the drawing, so adding or moving one changes the
  // picture of each seed. Black pictures skip the draw for the palette and so get another rosette
  // than coloured ones of the same seed.
  const colours = isBlack ? ['#000'] : PALETTES[Math.floor(random() * PALETTES.length)];
  const lines = wrap(words);
  const font = Math.min(width, height) / 18;
  // Height left for the rosette. At 900 by 900 the font is 50, one line of words takes 2 * 50 *
  // 1.2 = 120, and 780 remain. Without words the whole height is free.
  const room = height - (lines.join('') ? (lines.length + 1) * font * 1.2 : 0);
  const radius = 0.46 * Math.min(width, room);
  // Gives 6 to 12 petals a ring.
  const folds = 6 + Math.floor(random() * 7);
  const rings = Array.from({ length: 4 }, (_, ring) => {
    // A ring may reach a little into the next one. The outermost ends at 4 / 4.4 + 0.12, about
    // 1.03 radii or 0.474 of the room, and so stays inside the half that it has.
    const [from, to] = [(radius * ring) / 4.4, (radius * (ring + 1)) / 4.4 + radius * 0.12 * random()];
    // Half of a petal's share of the circle at the middle of the ring. `bulge` takes 0.45 to 0.95
    // of it, so a petal stays within its share.
    const half = (Math.PI * (from + to)) / 2 / folds;
    const bulge = half * (0.45 + 0.5 * random());
    const shape =
      random() < 0.6
        ? `<path d="M0 ${-from} Q ${bulge} ${-(from + to) / 2} 0 ${-to} Q ${-bulge} ${-(from + to) / 2} 0 ${-from}z"/>`
        : `<circle cy="${-(from + to) / 2}" r="${Math.min(bulge, (to - from) / 2.2)}"/>`;
    // Sets odd rings into the gaps of their neighbours: with 8 folds the petals are 45 degrees
    // apart and the turn is 22.5.
    const turn = ring % 2 ? 180 / folds : 0;
    const petals = Array.from(
      { length: folds },
      (_, i) => `<g transform="rotate(${turn + (360 / folds) * i})">${shape}</g>`,
    );
    return `<g fill="${colours[ring % colours.length]}">${petals.join('')}</g>`;
  });
  const text = lines.map(
    (line, i) =>
      `<text x="${width / 2}" y="${room + (i + 0.9) * font * 1.2}" font-size="${font}" text-anchor="middle">${asText(line)}</text>`,
  );
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="sans-serif">
    <rect width="100%" height="100%" fill="#fff"/>
    <g transform="translate(${width / 2} ${room / 2})">${rings.join('')}</g>${text.join('')}</svg>`;
  return sharp(Buffer.from(drawing)).png().toBuffer();
}

/** A small landscape, on which styles are shown. */
export const drawLandscape = (side = 240): Promise<Buffer> =>
  sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 24 24">
      <defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="#7cc4ea"/><stop offset="1" stop-color="#fdeccb"/></linearGradient></defs>
      <rect width="24" height="24" fill="url(#sky)"/><circle cx="17" cy="7" r="2.6" fill="#f7b733"/>
      <path d="M0 18 L7 8 L12 15 L16 10 L24 19 V24 H0z" fill="#4d6a8a"/><path d="M0 19 Q8 14 14 19 T24 18 V24 H0z" fill="#4f9d5d"/>
      <path d="M6 22 V17 M4.500 18 L6 13 L7.500 18z" stroke="#5b3a21" stroke-width=".6" fill="#1f5f36"/></svg>`),
  )
    .png()
    .toBuffer();

// ---- subjects

/** How different from the picture's border a pixel is that belongs to its subject: between these it does in part. */
const [LIKE, UNLIKE] = [24, 64];

/** The mask of a subject before an even background: white where the subject is. */
export async function findSubject(picture: Bytes): Promise<Buffer> {
  const { data, info } = await onWhite(sharp(picture)).raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  // The index runs row by row, so the remainder by the width is the column.
  const isBorder = (i: number) => i < width || i >= width * (height - 1) || i % width === 0 || i % width === width - 1;
  const border = [0, 1, 2].map(channel => {
    const values: number[] = [];
    for (let i = 0; i < width * height; i++) if (isBorder(i)) values.push(data[i * channels + channel]);
    // The median of the border stands for the background, so a subject that touches less than half
    // of the border does not shift it. The comparator is needed because `sort` would otherwise
    // order numbers as text.
    return values.sort((one, other) => one - other)[values.length >> 1];
  });
  const mask = Buffer.alloc(width * height);
  for (let i = 0; i < mask.length; i++) {
    // The channel that differs most decides, so a change in one colour alone is enough.
    const difference = Math.max(...border.map((value, channel) => Math.abs(data[i * channels + channel] - value)));
    // Up to 24 gives 0 and from 64 on gives 255. A difference of 44 is halfway: 20 / 40 * 255 =
    // 127.5, stored as 127.
    mask[i] = Math.min(255, Math.max(0, ((difference - LIKE) / (UNLIKE - LIKE)) * 255));
  }
  return sharp(mask, { raw: { width, height, channels: 1 } })
    .png()
    .toBuffer();
}
