// Leaves, flowers, twigs and trees.
import { bow, flower, heartAt, leaf, notched, petal, sprig, twig, veined } from './motifs.mjs';
import { box, curve, disc, ellipse, line, path, polar, polygon, random, ring, stroke, union } from './region.mjs';

/**
 * Reaches from -1 to length, with the leaf's base at 0: a length of 6 makes a box 7 high around
 * 2.5. The 1 inside the leaf joins the two.
 */
const stalk = (length, width = 1.2) => box(width, length + 1, width * 0.45, 0, length / 2 - 0.5);
const veins = (length, width, pairs, thick = 0.85) =>
  union([
    stroke(`M0 2L0 ${-length * 0.86}`, thick),
    ...Array.from({ length: pairs }, (_, i) => {
      // Four pairs on a length of 34 start at -5.44 and climb 4.76 each time, ending at -19.72,
      // well below the tip.
      const y = -length * (0.16 + (0.56 * i) / pairs);
      // Upper veins get shorter, as the leaf narrows: for a width of 19 the lowest reaches 6.27
      // sideways and the fourth 4.62.
      const reach = width * 0.33 * (1 - 0.35 * (i / pairs));
      return stroke(`M0 ${y}L${reach} ${y - reach * 0.9}M0 ${y}L${-reach} ${y - reach * 0.9}`, thick);
    }),
  ]);
/**
 * The stalk goes on last. The middle vein starts at 2, below the base, and would slit a stalk that
 * was already there.
 */
const pinnate = (length, width, pairs, belly) =>
  leaf(length, width, belly)
    .cut(veins(length, width, pairs))
    .add(stalk(6));

/** Of the right half, from the tip to the stalk. */
const MAPLE = [
  [0, -20],
  [3.4, -13.5],
  [7, -15.4],
  [5.4, -6.2],
  [11, -11],
  [12.2, -8],
  [18, -9.2],
  [15.6, -3.4],
  [18.4, -1.6],
  [9.4, 5.4],
  [10.6, 9],
  [0.9, 7.6],
  [0.8, 17],
];
/**
 * The mirrored half is reversed so that the outline runs down the right side and back up the left
 * as one ring; without that it would cross itself.
 */
export const maple = polygon([...MAPLE, ...MAPLE.map(([x, y]) => [-x, y]).reverse()]).soften(0.25, 0.5);
/**
 * The lobes are given as height on the midrib, size and turn. Softening comes before the groove
 * and stalk, so it works on the joined outline and leaves those two as drawn.
 */
const oak = union([
  leaf(32, 11, 0.5),
  ...[
    [-7, 7, 60],
    [-13, 8.5, 58],
    [-19.5, 8, 52],
    [-25, 6, 42],
  ].flatMap(([y, size, degrees]) => {
    // The ellipse reaches a tenth of its size past the origin, 0.7 for a size of 7, so after the
    // turn its foot is rooted in the middle leaf.
    const lobe = ellipse(0, -size * 0.62, size * 0.38, size * 0.72)
      .turn(degrees)
      .move(0.6, y);
    return [lobe, lobe.mirror()];
  }),
])
  .soften(0.3, 1)
  .cut(stroke('M0 1L0-24', 0.9))
  .add(stalk(6));
/**
 * In these path strings a minus sign also parts two numbers: -4-4-14-9 reads as -4, -4, -14, -9.
 * The outline dips from -21 to -12 at the middle, which makes the split in the fan.
 */
const ginkgo = path('M0 4C-4-4-14-9-18-16C-12-21-5-23-.800-21L0-12L.800-21C5-23 12-21 18-16C14-9 4-4 0 4Z').add(
  stroke('M0 2C0 8 1 12 4 15', 1.2),
);
export const monstera = () => {
  const outline = path(
    'M0 12C-3 16-9 16-13 11C-19 3-17-9-9-16C-5-19-2-21 0-24C2-21 5-19 9-16C17-9 19 3 13 11C9 16 3 16 0 12Z',
  );
  // Slits run out to 20, past the edge, so they open the outline. Their slope eases from the top
  // one, which rises by 6, to the lowest, which is nearly level.
  const slits = [-14, -8.5, -3, 2.5, 8].map((y, i) =>
    line(
      [
        [5, y + 1],
        [20, y - 5 + i * 1.6],
      ],
      1.6,
    ),
  );
  // Each hole is turned about its own centre; a turn about the origin would carry it elsewhere.
  const holes = [-11, -5, 1].map(y => ellipse(3.4, y, 0.9, 1.7).turn(35, 3.4, y));
  // Slits and holes are drawn for the right half and doubled by both. The stalk is moved to 11
  // because this leaf ends near 12 and not at the origin.
  return outline.cut(union([...slits, ...holes]).both(), stroke('M0 13L0-19', 0.9)).add(stalk(8, 1.4).move(0, 11));
};
const fern = (height, pairs, length, width, droop = 66) =>
  union([
    stroke(`M0 0L0 ${-height}`, 1.1),
    ...Array.from({ length: pairs }, (_, i) => {
      const way = i / pairs;
      // The sine starts at 0.64, peaks a little over a third of the way up and falls towards the
      // tip; 1.6 keeps the smallest from vanishing. For a length of 11 and 12 pairs the leaves go
      // from 8.6 through about 12.6 down to 5.
      const size = length * Math.sin(Math.PI * (0.22 + 0.74 * way)) + 1.6;
      const one = leaf(size, width)
        .turn(droop - 16 * way)
        .move(0, -height * (0.1 + 0.88 * way));
      return one.both();
    }),
    leaf(4, width).move(0, -height + 0.4),
  ]);
/**
 * Spreads the leaves evenly around straight up: seven over 170 degrees stand from -85 to 85, about
 * 28.3 apart. It needs at least two, since a count of one divides zero by zero.
 */
const fan = (count, length, width, spread) =>
  union(
    Array.from({ length: count }, (_, i) => leaf(length, width, 0.55).turn(-spread / 2 + (spread * i) / (count - 1))),
  ).add(stalk(12, 1.4));
/**
 * Four leaves start at 45 degrees so that the stem comes out between two of them; three leave the
 * way down free by themselves. The grooves must take the same start as the leaves.
 */
const clover = leaves => {
  const one = heartAt(12).move(0, -0.6);
  return one
    .around(leaves, leaves === 3 ? 0 : 45)
    .cut(box(0.9, 7, 0, 0, -5).around(leaves, leaves === 3 ? 0 : 45))
    .add(stroke('M0 0C0 7 2 12 6 15', 1.3));
};

/**
 * Most leaves stand with their base near the origin and their tip upwards, towards negative y, and
 * get their stalk after the grooves. The heart has its point at the base, so it is turned over and
 * moved up by its height of 30 to bring the point to the top.
 */
const leaves = () => ({
  plain: leaf(34, 16).cut(stroke('M0 1L0-25', 0.9)).add(stalk(5)),
  pinnate: pinnate(34, 19, 4),
  slimPinnate: pinnate(36, 14, 5),
  broadPinnate: pinnate(30, 24, 4, 0.4),
  maple,
  oak,
  ginkgo,
  monstera: monstera(),
  fern: fern(34, 12, 11, 2.6),
  denseFern: fern(34, 9, 13, 3.6, 60),
  palmFan: fan(7, 22, 4.6, 170),
  broadPalmFan: fan(9, 22, 4, 220),
  fiveFingers: fan(5, 25, 6, 110),
  threeLeafClover: clover(3),
  fourLeafClover: clover(4),
  heartShaped: heartAt(30).turn(180).move(0, -30).cut(stroke('M0-1L0-22', 0.9)).add(stalk(9, 1.4).move(0, -4)),
  threeTogether: union([leaf(30, 8).turn(-24), leaf(34, 9), leaf(30, 8).turn(24)])
    .cut(stroke('M0-6L0-26M0-6L8-24M0-6L-8-24', 0.85))
    .add(stalk(5, 2)),
  bent: path('M0 0C8-4 12-12 10-20C9-26 4-31-2-34C-1-26-9-22-11-14C-12-7-7-2 0 0Z')
    .cut(stroke('M0 1C2-10 0-20-2-27', 0.95))
    .add(stalk(6)),
});

/**
 * Rows are given from the outermost inwards as count, length, width, start angle and shape. In the
 * aster the inner row starts at 11.25 degrees, half of the 22.5 between its 16 petals, so it shows
 * in the gaps of the outer one. Without rows the result is undefined.
 */
const layers = (...rows) => {
  let result;
  for (const [count, length, width, start = 0, shape = petal] of rows) {
    const row = shape(length, width).around(count, start);
    // The new row, grown by 0.85, is cut out before the row itself goes in, so a gap of that width
    // keeps the layers apart.
    result = result ? result.cut(row.grow(0.85)).add(row) : row;
  }
  return result;
};
/**
 * Comes after layers, because the cut has to go through all rows to leave its gap of 0.85 around
 * the middle.
 */
const eye = (region, radius) => region.cut(disc(0, 0, radius + 0.85)).add(disc(0, 0, radius));
/**
 * Turns by the golden angle from seed to seed, so that none line up in rays. The square root gives
 * each seed the same area: 22 seeds within 6.4 go from 0.96 to 6.33 instead of crowding in the
 * middle.
 */
const seeds = (radius, count, size) =>
  union(
    Array.from({ length: count }, (_, i) => disc(...polar(radius * Math.sqrt((i + 0.5) / count), i * 137.508), size)),
  );
/**
 * Forty points to a turn, 9 degrees apart. Four turns out to 16.8 lie 4.2 apart, so a groove 1
 * wide leaves bands of about 3.2.
 */
const spiral = (turns, radius, width) =>
  stroke(
    Array.from(
      { length: turns * 40 },
      (_, i) => `${i ? 'L' : 'M'}${polar((radius * i) / (turns * 40), i * 9).join(' ')}`,
    ).join(''),
    width,
  );
/**
 * The blossom's origin ends up at the top of the stem, so it may be drawn around its centre, like
 * the daisy, or up from its base, like the tulip. Without side the two leaves are left out, as for
 * notchedOnStem, which brings its own.
 */
const onStem = (blossom, height = 22, side = true) =>
  union([
    blossom.move(0, -height),
    stroke(`M0 ${-height}C1 ${-height * 0.6} -1 ${-height * 0.3} 0 2`, 1.3),
    ...(side ? [leaf(12, 4.6).turn(46).move(0, -1), leaf(10, 4).turn(-44).move(0, -5)] : []),
  ]);
const tulip = path('M0 0C-7 0-9-6-8-15L-4-10L0-17L4-10L8-15C9-6 7 0 0 0Z').cut(
  stroke('M-3.500-2C-4.500-5-4-8-3-10M3.500-2C4.500-5 4-8 3-10', 0.85),
);
/**
 * Hangs from its top at -12. In lilyOfTheValley it is halved and moved down by 6, which puts that
 * top exactly on the end of a stalk.
 */
const bell = path(
  'M0-12C-4-12-5-8-5-4C-5-2-7 0-8 1C-4 1-4 0-2.600 1.600L0 0L2.600 1.600C4 0 4 1 8 1C7 0 5-2 5-4C5-8 4-12 0-12Z',
);

/**
 * Gaps between parts are cut before the inner part is added: the sunflower loses a disc of 8.6 and
 * gets one of 7.8 back, with the seeds as holes. The poppy's cosine, taken without its sign,
 * repeats every 72 degrees and so makes five lobes between 15 and 18. The dandelion's nine rays go
 * from -154 to -26 degrees, evenly to both sides of -90, which is straight up.
 */
const flowers = () => ({
  fivePetals: flower(5, 18, 14, 3.2),
  sixPetals: flower(6, 18, 12, 3.4),
  eightPetals: flower(8, 18, 8.8, 3.6),
  twelvePetals: flower(12, 18, 6, 4.6),
  fiveNotchedPetals: flower(5, 18, 15, 2.8, notched),
  sixNotchedPetals: flower(6, 18, 12.6, 3, notched),
  aster: eye(layers([16, 18, 5], [16, 13, 4, 11.25]), 4.2),
  clematis: eye(layers([8, 18, 9], [8, 12, 7, 22.5]), 2.8),
  camellia: eye(layers([6, 18, 13], [6, 12.4, 9, 30], [6, 7.6, 5.4]), 1.4),
  rose: eye(layers([5, 18, 15], [5, 12.6, 11, 36], [5, 8, 7]), 1.6),
  sunflower: petal(18, 5)
    .around(18)
    .cut(disc(0, 0, 8.6))
    .add(disc(0, 0, 7.8).cut(seeds(6.4, 22, 0.55))),
  gerbera: leaf(18, 5.6, 0.5)
    .around(14)
    .cut(disc(0, 0, 6.4))
    .add(ring(5.6, 1.5), disc(0, 0, 2.6)),
  spiralRose: disc(0, 0, 17)
    .cut(spiral(4, 16.8, 1))
    .add(leaf(13, 7).turn(125).move(12, 8), leaf(13, 7).turn(235).move(-12, 8)),
  poppy: curve(angle => 15 + 3 * Math.abs(Math.cos((angle * 2.5 * Math.PI) / 180)), 900).cut(
    ring(10.4, 0.9),
    ring(5.4, 0.9),
    box(0.9, 5, 0, 0, -12.6).around(5, 36),
  ),
  tulipOnStem: onStem(tulip, 22),
  blossomOnStem: onStem(flower(5, 9, 7, 1.9), 20),
  daisyOnStem: onStem(flower(12, 9.5, 3.4, 2.8), 20),
  notchedOnStem: onStem(flower(6, 9, 6, 1.6, notched), 20, false).add(leaf(16, 3.6).turn(34), leaf(16, 3.6).turn(-34)),
  roseOnStem: onStem(layers([5, 9.5, 8], [5, 6, 5, 36]), 20),
  tulipBunch: union([
    tulip.scale(0.72).turn(-16).move(-8, -20),
    tulip.scale(0.8).move(0, -24),
    tulip.scale(0.72).turn(16).move(8, -20),
    stroke('M0-24L0 6M-8-20C-6-10-2-4 0 0M8-20C6-10 2-4 0 0', 1.2),
    bow(11).move(0, 1),
  ]),
  openTulip: union([
    path('M0 0C-9 0-12-8-9-15C-6-12-4-14-3-17C-1-14 1-14 3-17C4-14 6-12 9-15C12-8 9 0 0 0Z'),
    stroke('M0 0L0 18', 1.3),
    leaf(13, 5).turn(40).move(0, 16),
    leaf(13, 5).turn(-40).move(0, 16),
  ]),
  lotus: union([leaf(22, 10), leaf(21, 9).turn(32), leaf(21, 9).turn(-32), leaf(20, 8).turn(62), leaf(20, 8).turn(-62)])
    .cut(stroke('M3-1C8-7 8-14 5-19M-3-1C-8-7-8-14-5-19M5-1C12-4 16-9 17-15M-5-1C-12-4-16-9-17-15', 0.85))
    .add(ellipse(0, 3, 17, 1.3)),
  lilyOfTheValley: stroke('M-4 18C-5 2-2-12 8-17M-2.500-8L7-6M-4 0L5 2M4-15.500L14-13', 1.1).add(
    ...[
      [7, -6],
      [5, 2],
      [14, -13],
    ].map(([x, y]) => bell.scale(0.5).move(x, y + 6)),
    leaf(26, 6.4).turn(-16).move(-4, 18),
  ),
  hyacinth: stroke('M0 18L0-14', 1.2).add(
    ...Array.from({ length: 9 }, (_, i) =>
      ellipse(0, -2, 1.5, 2.4)
        .turn(52)
        .move(0.8, -14 + i * 2.7)
        .both(),
    ),
    ellipse(0, -17, 1.5, 2.4),
    leaf(14, 3.4).turn(30).move(0, 17),
    leaf(14, 3.4).turn(-30).move(0, 17),
  ),
  dandelion: union([
    disc(0, -20, 7).cut(
      line(
        [
          [-9, -16.5],
          [9, -16.5],
        ],
        0.9,
      ),
    ),
    ...Array.from({ length: 9 }, (_, i) =>
      line(
        [polar(6.5, -90 - 64 + i * 16), polar(11, -90 - 64 + i * 16)].map(([x, y]) => [x, y - 20]),
        0.9,
      ).add(disc(...polar(11.4, -90 - 64 + i * 16), 1).move(0, -20)),
    ),
    stroke('M0-14L0 6', 1.3),
  ]),
});

const berried = (height, count, size) =>
  union([
    stroke(`M0 0L0 ${-height}`, 1.1),
    ...Array.from({ length: count }, (_, i) => {
      // With 8 berries on a height of 30 the twigs leave the stem from -4.8 to -25.8, so the last
      // stays clear of the berry at the top.
      const y = -height * (0.16 + (0.8 * i) / count);
      const side = i % 2 ? 1 : -1;
      // The berry's centre lies about 0.85 beyond the end of its twig, so a smaller size than that
      // would float loose.
      return stroke(`M0 ${y}L${side * 5} ${y - 4.4}`, 0.95).add(disc(side * 5.6, y - 5, size));
    }),
    disc(0, -height - size * 0.6, size),
  ]);
/**
 * Made once and used several times by twigs, which relies on scale and turn giving back new
 * regions. The single grain at -34 closes the six pairs, whose feet stand from -15 to -30.5.
 */
const ear = union([
  stroke('M0 0L0-20', 1.2),
  ...Array.from({ length: 6 }, (_, i) =>
    leaf(7, 3.6, 0.6)
      .turn(26)
      .move(0.4, -15 - i * 3.1)
      .both(),
  ),
  leaf(7, 3.6, 0.6).move(0, -34),
  stroke('M4-20L8-36M-4-20L-8-36M2-32L4-42M-2-32L-4-42', 0.85),
]);

const twigs = () => ({
  fivePairs: sprig({ height: 32, pairs: 5, size: 10.5, width: 4, angle: 56 }),
  sevenPairs: sprig({ height: 32, pairs: 7, size: 9.5, width: 2.7, angle: 60 }),
  fourPairs: sprig({ height: 32, pairs: 4, size: 12, width: 5.2, angle: 56 }),
  ninePairs: sprig({ height: 34, pairs: 9, size: 9, width: 2, angle: 52 }),
  petalPairs: sprig({ height: 32, pairs: 6, size: 9.6, width: 3.3, angle: 66, shape: petal }),
  veinedPairs: sprig({ height: 30, pairs: 4, size: 12, width: 5, angle: 58, shape: veined }),
  roundPairs: sprig({
    height: 32,
    pairs: 5,
    size: 7.4,
    angle: 70,
    // Ignores the width, which is not given for this twig either. The ellipse covers the length
    // from a fifth to the end: -1.48 to -7.4 for a size of 7.4.
    shape: length => ellipse(0, -length * 0.6, length * 0.28, length * 0.4),
  }),
  alternate: twig({ height: 33, count: 8, size: 11 }),
  denseAlternate: twig({ height: 33, count: 12, size: 9, width: 3.4 }),
  broadAlternate: twig({ height: 32, count: 6, size: 14, width: 7 }),
  alternateHearts: twig({
    height: 32,
    count: 7,
    size: 11,
    width: 6,
    // Squeezes the heart sideways to follow the width asked for: at 11 by 6 the factor is 6 / 6.6,
    // about 0.91.
    shape: (length, width) => heartAt(length * 0.8).scale(width / (length * 0.6), 1),
  }),
  berries: berried(30, 8, 1.9),
  largeBerries: berried(32, 6, 2.6),
  ear,
  threeEars: union([ear.scale(0.9).turn(-20), ear, ear.scale(0.9).turn(20)]),
});

const pine = (tiers, width, height) =>
  union([
    ...Array.from({ length: tiers }, (_, i) => {
      // Tiers go from the ground up and get narrower: with four tiers and a width of 28 they
      // measure 28, 23.7, 19.3 and 15.
      const size = width * (1 - (0.62 * i) / tiers);
      const y = (-height * i) / (tiers + 0.4);
      // A tier's peak lies height / tiers + 3 above its foot, 9.5 for the fir, while the next foot
      // is just 5.9 up. This overlap makes one closed tree of them.
      return path(
        `M0 ${y - height / tiers - 3}C${size * 0.16} ${y - 7} ${size * 0.4} ${y - 3} ${size / 2} ${y}C${size * 0.2} ${y + 1.4} ${-size * 0.2} ${y + 1.4} ${-size / 2} ${y}C${-size * 0.4} ${y - 3} ${-size * 0.16} ${y - 7} 0 ${y - height / tiers - 3}Z`,
      );
    }),
    box(3, 8, 0, 0, 3),
  ]);
/**
 * Draws a branch, then calls itself twice from its end, so a depth of 4 gives 31 branches and 16
 * tips. Lengths shrink from 12 by the factor shrink, widths from 3.6 by 0.66, but never below 0.9,
 * so the finest twigs stay visible.
 */
const grown = (seed, depth, spread, shrink = 0.74) => {
  const next = random(seed);
  const parts = [];
  const grow = (x, y, degrees, length, width, level) => {
    const [dx, dy] = polar(length, degrees);
    parts.push(
      line(
        [
          [x, y],
          [x + dx, y + dy],
        ],
        Math.max(0.9, width),
      ),
    );
    // The last level ends in a small disc and draws no random number.
    if (!level) {
      parts.push(disc(x + dx, y + dy, 1.6));
      return;
    }
    const bend = spread * (0.8 + 0.5 * next());
    grow(x + dx, y + dy, degrees - bend, length * shrink, width * 0.66, level - 1);
    // The number for this side is drawn after the whole first branch has been grown. Swapping the
    // two calls, or drawing it earlier, changes the shape of the tree for the same seed.
    grow(x + dx, y + dy, degrees + bend * (0.7 + 0.4 * next()), length * shrink, width * 0.66, level - 1);
  };
  grow(0, 0, -90, 12, 3.6, depth);
  return union(parts);
};
export const barkTree = () => grown(3, 4, 24);
/**
 * Discs sit on a circle of 0.62 of the radius, a little off their even places, and are big enough
 * to reach past it. The middle disc of 0.8 fills the hole they would leave.
 */
const crown = (seed, count, radius) => {
  const next = random(seed);
  return union(
    Array.from({ length: count }, (_, i) =>
      disc(...polar(radius * 0.62, (i * 360) / count + 20 * next()), radius * (0.44 + 0.12 * next())),
    ),
  ).add(disc(0, 0, radius * 0.8));
};
const palm = stroke('M0 18C-3 8-2-2 3-10', 2.6).add(
  ...[-100, -62, -24, 18, 58, 98].map(degrees =>
    path('M0 0C4-5 10-6 16-1C11-2.600 6-1 2 2Z')
      .turn(degrees - 38)
      .move(3, -10),
  ),
  disc(2, -8.4, 1.5),
  disc(4.6, -8.8, 1.5),
);
const pot = path('M-7 0H7L5.400 11H-5.400Z').add(box(17, 3.2, 0.4, 0, -0.6));
/**
 * The arms start at the middle of the trunk, so they must be there before the groove is cut; added
 * later they would fill it again.
 */
const cactus = box(9, 24, 4.4, 0, -12)
  .add(stroke('M0-8H9V-15', 4.2), stroke('M0-5H-9V-13', 4.2))
  .cut(stroke('M0-20L0-4', 0.85));
/**
 * The cap's underside sags to about 1.35 and the stem begins at 2.4, which leaves a gap of about 1
 * between them.
 */
const mushroom = path('M-15 0C-15-11-8-16 0-16C8-16 15-11 15 0C10 1.800-10 1.800-15 0Z')
  .cut(disc(-5, -8, 2.2), disc(4, -10.5, 1.8), disc(8, -4.4, 1.6), disc(-1, -3.4, 1.3))
  .add(path('M-4 2.400C-2.600 8-4 11-5 15H5C4 11 2.600 8 4 2.400Z'));

/**
 * Potted plants have their foot set between the top and bottom of the pot's rim, so that the two
 * join: with the pot at 6 the rim runs from 3.8 to 7 and the cactus stands at 5.4. Agave leaves
 * get shorter the more they lean, from 19.2 at 14 degrees to 15.8 at 70. The blades of grass take
 * lengths of 24, 29 and 34 in turn.
 */
const trees = () => ({
  fir: pine(4, 28, 26),
  broadFir: pine(3, 26, 22),
  tallFir: pine(6, 24, 30),
  barkTree: barkTree(),
  oldTree: grown(8, 5, 21, 0.76),
  leafyTree: crown(4, 9, 13).add(path('M-2 6L-3 24H3L2 6Z')).cut(stroke('M0 18V4M0 10L5 5M0 8L-5 3', 0.95)),
  poplar: ellipse(0, -6, 7, 16).add(box(2.4, 14, 0, 0, 14)),
  palm,
  pottedCactus: pot.move(0, 6).add(cactus.scale(0.8).move(0, 5.4)),
  pottedAgave: pot.move(0, 6).add(
    ...[-70, -42, -14, 14, 42, 70].map(degrees =>
      leaf(20 - Math.abs(degrees) * 0.06, 5)
        .turn(degrees)
        .move(0, 5.6),
    ),
  ),
  pottedHerbs: pot
    .move(0, 8)
    .add(
      sprig({ height: 20, pairs: 4, size: 9 }).move(0, 8),
      sprig({ height: 15, pairs: 3, size: 7 }).turn(32).move(2, 8),
      sprig({ height: 15, pairs: 3, size: 7 }).turn(-32).move(-2, 8),
    ),
  cactus: cactus.add(stroke('M-12 .500H12', 1.3)),
  mushroom,
  mushrooms: mushroom.scale(0.72).add(mushroom.scale(0.5).turn(8).move(12, 4), stroke('M-11 11H18', 1.2)),
  grass: union(
    [-34, -22, -11, 0, 12, 24, 36].map((degrees, i) =>
      leaf(24 + (i % 3) * 5, 3.4, 0.3)
        .turn(degrees)
        .move((i - 3) * 1.7, 0),
    ),
  ).add(stroke('M-9 0H9', 1.4)),
});

/**
 * One flat list, leaves first and trees last, without the names. Places in it shift when an entry
 * is added anywhere but at the end of trees.
 */
export const plants = () => [leaves(), flowers(), twigs(), trees()].flatMap(Object.values);
