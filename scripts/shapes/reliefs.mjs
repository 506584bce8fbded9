// Pictures of heights, from black for the ground to white: what a laser carves in layers.
import sharp from 'sharp';
import { heart } from './basic.mjs';
import { snowflake } from './festival.mjs';
import { leaf, petal } from './motifs.mjs';
import { cobbles } from './patterns.mjs';
import { barkTree, maple, monstera } from './plants.mjs';
import { pictogram } from './pictograms.mjs';
import { box, disc, polar, polygon, random, regular, ring, star, stroke, union } from './region.mjs';

const SIDE = 420;
const CELLS = SIDE * SIDE;
/** Pixels for each of the 40 mm. */
const SCALE = SIDE / 42;

const covered = async region => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}" viewBox="-21 -21 42 42"><path fill="#fff" d="${region.toPathText()}"/></svg>`;
  const { data } = await sharp(Buffer.from(svg))
    .flatten({ background: '#000' })
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return data;
};

/** How far each place lies from the edge, in millimetres; 0 outside. Two sweeps over rows and columns. */
const depths = mask => {
  const far = 1e9;
  const squares = Float64Array.from(mask, value => (value > 127 ? far : 0));
  const [values, places, ends] = [new Float64Array(SIDE), new Int32Array(SIDE), new Float64Array(SIDE + 1)];
  const sweep = (start, step) => {
    let isEmpty = true;
    for (let i = 0; i < SIDE; i++) {
      values[i] = squares[start + i * step];
      if (values[i]) isEmpty = false;
    }
    if (isEmpty) return;
    let last = 0;
    [places[0], ends[0], ends[1]] = [0, -Infinity, Infinity];
    for (let i = 1; i < SIDE; i++) {
      const meet = () => (values[i] + i * i - values[places[last]] - places[last] ** 2) / (2 * (i - places[last]));
      let at = meet();
      while (at <= ends[last]) {
        last--;
        at = meet();
      }
      places[++last] = i;
      [ends[last], ends[last + 1]] = [at, Infinity];
    }
    for (let i = 0, part = 0; i < SIDE; i++) {
      while (ends[part + 1] < i) part++;
      squares[start + i * step] = (i - places[part]) ** 2 + values[places[part]];
    }
  };
  for (let i = 0; i < SIDE; i++) sweep(i, SIDE);
  for (let i = 0; i < SIDE; i++) sweep(i * SIDE, 1);
  return squares.map(square => Math.sqrt(square) / SCALE);
};

const flat = () => new Float64Array(CELLS);
/** Rises from its edge like a cushion, until it is so wide. */
const cushion = async (region, height, width) => {
  const distance = depths(await covered(region));
  return distance.map(value => (value ? height * Math.sqrt(1 - (1 - Math.min(1, value / width)) ** 2) : 0));
};
/** Straight slopes, like a cut stone. */
const roof = async (region, height, width) =>
  depths(await covered(region)).map(value => height * Math.min(1, value / width));
const sum = (...maps) => maps.reduce((total, map) => total.map((value, i) => value + map[i]));
const highest = (...maps) => maps.reduce((total, map) => total.map((value, i) => Math.max(value, map[i])));
/** A formula of the place, in millimetres from the middle. */
const field = formula => {
  const map = flat();
  for (let row = 0, at = 0; row < SIDE; row++)
    for (let column = 0; column < SIDE; column++, at++)
      map[at] = formula((column - SIDE / 2) / SCALE, (row - SIDE / 2) / SCALE);
  return map;
};
const within = async (region, map) => {
  const mask = await covered(region);
  return map.map((value, i) => (value * mask[i]) / 255);
};

/** Pieces that lie on each other: each begins where the one below it ends. */
const stacked = async (pieces, height, width) => {
  let map = flat();
  for (const [index, piece] of pieces.entries()) {
    const own = await cushion(piece, height, width);
    map = map.map((value, i) => (own[i] ? own[i] + index * height * 0.55 : value));
  }
  return map;
};
const animal = async (id, detail = 0.22) => {
  const drawn = pictogram(id).fit(38);
  // The whole body first, then its lines on top.
  const body = union(drawn.rings.filter(one => one.length > 20).map(one => polygon(pairs(one))));
  return sum(await cushion(body, 1, 9), await cushion(drawn, detail, 1.2));
};
const pairs = flatRing => Array.from({ length: flatRing.length / 2 }, (_, i) => [flatRing[i * 2], flatRing[i * 2 + 1]]);

const noise = seed => {
  const next = random(seed);
  const grid = Array.from({ length: 64 * 64 }, next);
  const at = (x, y) => grid[(y & 63) * 64 + (x & 63)];
  const ease = value => value * value * (3 - 2 * value);
  return (x, y) => {
    const [cx, cy] = [Math.floor(x), Math.floor(y)];
    const [u, v] = [ease(x - cx), ease(y - cy)];
    const top = at(cx, cy) * (1 - u) + at(cx + 1, cy) * u;
    return top * (1 - v) + (at(cx, cy + 1) * (1 - u) + at(cx + 1, cy + 1) * u) * v;
  };
};
const tile = (size, x) => x - size * Math.floor(x / size);
const dome = (x, y, radius) => Math.sqrt(Math.max(0, 1 - (x * x + y * y) / radius ** 2));
const coin = async motif =>
  sum(
    await cushion(disc(0, 0, 20).cut(disc(0, 0, 18)), 0.5, 1),
    await cushion(disc(0, 0, 0.75).move(0, -16.6).around(40), 0.35, 0.8),
    field((x, y) => (Math.hypot(x, y) < 20 ? 0.35 : 0)),
    motif,
  );
const rows = (count, length, width, start = 0) => petal(length, width).around(count, start);

/** In the order of the catalogue. */
const makers = {
  ball: () => field((x, y) => dome(x, y, 19)),
  heart: () => cushion(heart(38), 1, 13),
  star: () => roof(star(5, 20, 8), 1, 7),
  rose: () =>
    stacked([rows(8, 20, 13), rows(8, 15, 11, 22.5), rows(7, 10.5, 8), rows(5, 7, 6, 36), disc(0, 0, 2.6)], 0.45, 3.4),
  sunflower: async () => {
    const seeds = Array.from({ length: 90 }, (_, i) => disc(...polar(7.8 * Math.sqrt(i / 90), i * 137.508), 0.62));
    return sum(
      await stacked([rows(16, 20, 6), rows(16, 15.5, 6, 11.25), disc(0, 0, 8.4)], 0.5, 2),
      await cushion(union(seeds), 0.3, 0.7),
    );
  },
  waterLily: () =>
    stacked([rows(12, 20, 9), rows(12, 16, 8, 15), rows(8, 11, 7), rows(8, 7.6, 5, 22.5), disc(0, 0, 2)], 0.42, 2.6),
  ripples: () =>
    within(
      disc(0, 0, 20),
      field((x, y) => 0.5 + 0.5 * Math.cos(Math.hypot(x, y) * 1.6) * Math.exp(-Math.hypot(x, y) / 26)),
    ),
  whirl: () =>
    within(
      disc(0, 0, 20),
      field((x, y) => {
        const turn = Math.atan2(y, x) / (2 * Math.PI);
        const way = Math.log(Math.hypot(x, y) + 0.4) * 1.7 - turn;
        return Math.sqrt(Math.abs(Math.sin(way * Math.PI))) * (0.35 + Math.hypot(x, y) / 30);
      }),
    ),
  leaf: async () =>
    within(
      leaf(38, 22).move(0, 19),
      sum(
        await cushion(leaf(38, 22).move(0, 19), 1, 9),
        (await cushion(stroke('M0 18V-16M0 10L7 2M0 10L-7 2M0 2L8-6M0 2L-8-6M0-6L6-12M0-6L-6-12', 0.9), 0.35, 0.5)).map(
          value => -value,
        ),
      ),
    ),
  maple: async () => cushion(maple.fit(38), 1, 5),
  monstera: () => cushion(monstera().fit(38), 1, 4),
  feather: async () =>
    sum(
      await cushion(leaf(39, 11, 0.6).turn(35).move(-11, 16), 1, 5),
      await within(
        leaf(39, 11, 0.6).turn(35).move(-11, 16),
        field((x, y) => 0.16 * Math.abs(Math.sin((x * 0.2 + y) * 2.6))),
      ),
    ),
  dunes: () =>
    field((x, y) => 0.5 + 0.3 * Math.sin(x * 0.55 + Math.sin(y * 0.35) * 1.6) + 0.2 * Math.sin(y * 0.8 + x * 0.2)),
  scales: () =>
    field((x, y) => {
      let best = 0;
      for (let row = 0; row < 9; row++) {
        const cy = row * 5 - 18;
        const cx = tile(10, x + (row % 2) * 5) - 5;
        const inside = dome(cx, y - cy, 5.6);
        if (inside && y > cy - 6) best = inside * 0.7 + 0.3 * ((y - cy + 5.6) / 11.2);
      }
      return best;
    }),
  basket: () =>
    field((x, y) => {
      const [column, row] = [Math.floor(x / 5), Math.floor(y / 5)];
      const [u, v] = [tile(5, x) - 2.5, tile(5, y) - 2.5];
      return (column + row) % 2
        ? Math.cos(u * 0.55) * (0.55 + 0.45 * Math.cos(v * 0.62))
        : Math.cos(v * 0.55) * (0.55 + 0.45 * Math.cos(u * 0.62));
    }),
  quilt: () =>
    field((x, y) => {
      const [u, v] = [(x + y) / 10, (x - y) / 10];
      return Math.sqrt(Math.abs(Math.sin(u * Math.PI) * Math.sin(v * Math.PI)));
    }),
  bricks: () =>
    cushion(
      union(
        Array.from({ length: 8 }, (_, row) =>
          Array.from({ length: 6 }, (_, column) =>
            box(9.2, 4.4, 0.6, -25 + column * 10 + (row % 2) * 5, -17.5 + row * 5),
          ),
        ).flat(),
      ).meet(box(41, 41)),
      1,
      1,
    ),
  cobbles: () => cushion(cobbles(), 1, 3.4),
  treeRings: () => {
    const rough = noise(5);
    return within(
      disc(0, 0, 20),
      field((x, y) => {
        const bend = Math.hypot(x + 2, y - 1) + 1.4 * rough(x / 6 + 9, y / 6 + 9);
        return 0.55 + 0.35 * Math.cos(bend * 2.6) + (Math.hypot(x, y) > 18 ? 0.2 : 0);
      }),
    );
  },
  island: () => {
    const rough = noise(9);
    const height = (x, y) =>
      1.25 * dome(x, y, 24) - 0.55 + 0.5 * rough(x / 9 + 20, y / 9 + 20) + 0.16 * rough(x / 4 + 20, y / 4 + 20);
    return field((x, y) => Math.max(0, Math.ceil(height(x, y) * 8)) / 8);
  },
  moon: () => {
    const next = random(4);
    const craters = Array.from({ length: 26 }, () => [(next() - 0.5) * 36, (next() - 0.5) * 36, 1 + next() ** 3 * 5]);
    return field((x, y) => {
      const ball = dome(x, y, 20);
      if (!ball) return 0;
      let dent = 0;
      for (const [cx, cy, r] of craters) {
        const d = Math.hypot(x - cx, y - cy) / r;
        if (d < 1.35) dent += d < 1 ? -0.16 * (1 - d * d) : 0.05 * (1 - Math.abs(d - 1.15) / 0.2);
      }
      return ball * 0.85 + dent * Math.min(1, 3 * ball);
    });
  },
  sun: async () =>
    sum(
      await roof(star(16, 20, 13), 0.5, 3),
      await cushion(disc(0, 0, 11), 0.7, 7),
      (await cushion(disc(-3.8, -2, 1.3).add(disc(3.8, -2, 1.3), stroke('M-5 3Q0 8 5 3', 1.1)), 0.4, 0.5)).map(
        value => -value,
      ),
    ),
  compass: async () =>
    highest(
      await roof(star(4, 20, 4.6), 1, 3.4),
      await roof(star(4, 13, 4, -45), 0.7, 3),
      await cushion(ring(15, 1.6), 0.4, 0.8),
    ),
  starCoin: async () => coin(await roof(star(5, 12, 5), 0.7, 4)),
  heartCoin: async () => coin(await cushion(heart(21), 0.7, 7)),
  crownCoin: async () => coin(await cushion(pictogram('crown').fit(22), 0.6, 1.6)),
  braid: async () => {
    const strand = phase =>
      stroke(
        Array.from(
          { length: 181 },
          (_, i) =>
            `${i ? 'L' : 'M'}${polar(15 + 2.6 * Math.cos(((i * 2 + phase) * 8 * Math.PI) / 180), i * 2).join(' ')}`,
        ).join(''),
        3,
      );
    return highest(await cushion(strand(0), 1, 1.6), await cushion(strand(22.5), 0.8, 1.6));
  },
  treeInRing: async () => sum(await cushion(ring(20, 1.6), 0.5, 0.8), await cushion(barkTree().fit(33), 1, 1.4)),
  cat: () => animal('cat-face'),
  bear: () => animal('bear'),
  horse: () => animal('horse-face'),
  fish: () => animal('fish'),
  butterfly: () => animal('butterfly'),
  rabbit: () => animal('rabbit-face'),
  elephant: () => animal('elephant'),
  anchor: () => cushion(pictogram('anchor').fit(38), 1, 1.8),
  snowflake: () => cushion(snowflake().fit(39), 1, 0.9),
  gem: () => roof(regular(8, 20, 22.5), 1, 9),
};

const toPicture = map => {
  const high = map.reduce((most, value) => Math.max(most, value), 0);
  const greys = new Uint8Array(CELLS);
  for (let i = 0; i < CELLS; i++) greys[i] = Math.max(0, Math.round((map[i] / high) * 255));
  return sharp(greys, { raw: { width: SIDE, height: SIDE, channels: 1 } })
    .blur(0.7)
    .png()
    .toBuffer();
};

/** One after the other: together they would fill the memory. */
export const reliefs = async () => {
  const pictures = [];
  for (const make of Object.values(makers)) pictures.push(await toPicture(await make()));
  return pictures;
};
