// For the feasts of the year.
import { heart } from './basic.mjs';
import { bow, flower, heartAt, leaf, sprig } from './motifs.mjs';
import {
  box,
  curve,
  disc,
  ellipse,
  line,
  path,
  polar,
  polygon,
  regular,
  ring,
  star,
  stroke,
  union,
} from './region.mjs';

/** One arm with its branches, six times: [distance from the middle, length, angle] of each pair. */
const flake = (branches, { width = 1.5, tip, middle, arms = 6 } = {}) => {
  // The arm points up, since y grows downwards, and is 18 long; around turns copies of it about
  // the origin, so branches and tips are drawn once for all arms.
  const arm = [
    line(
      [
        [0, 0],
        [0, -18],
      ],
      width,
    ),
  ];
  // A branch starts at distance at and leans outwards by angle, measured from the arm: [12, 5] at
  // the usual 60 degrees runs from (0, -12) to about (4.3, -14.5). The mirrored copy makes the
  // other half of the pair.
  for (const [at, length, angle = 60] of branches)
    arm.push(
      line(
        [
          [0, -at],
          [polar(length, angle - 90)[0], -at + polar(length, angle - 90)[1]],
        ],
        width * 0.9,
      ).both(),
    );
  // The tip goes on before the turning, so every arm gets one; middle works on the finished flake
  // and so is applied once.
  if (tip) arm.push(tip.move(0, -18));
  const whole = union(arm).around(arms);
  return middle ? middle(whole) : whole;
};
/**
 * Takes its sizes first and returns the function that flake calls with the whole; hexagon(7, 1.4)
 * lies between the radii 7 and 5.6.
 */
const hexagon = (radius, width) => whole => whole.add(regular(6, radius).cut(regular(6, radius - width)));
const solid = radius => whole => whole.add(regular(6, radius));
const rosette = whole => whole.add(leaf(7, 3.6).around(6, 30));
export const snowflake = () =>
  flake(
    [
      [12, 5],
      [7, 5],
    ],
    { tip: disc(0, 0, 1.7) },
  );
const snowflakes = () => ({
  twoBranches: flake([
    [11, 6],
    [6, 4],
  ]),
  threeBranches: flake([
    [12, 5],
    [8, 5],
    [4, 3],
  ]),
  solidMiddle: flake(
    [
      [13, 4],
      [9, 6.5],
    ],
    { middle: solid(4) },
  ),
  hexagon: flake([[10, 7]], { middle: hexagon(7, 1.4) }),
  beads: snowflake(),
  smallHexagon: flake(
    [
      [13, 4.5],
      [9, 4.5],
    ],
    { middle: hexagon(6.5, 1.3) },
  ),
  rosette: flake([[11, 5.5]], { tip: regular(4, 2.4, 0), middle: rosette }),
  fine: flake(
    [
      [14, 4],
      [10.6, 5],
      [7, 6],
    ],
    { width: 1.2 },
  ),
  thick: flake(
    [
      [9, 8],
      [14, 4],
    ],
    { width: 2 },
  ),
  steepBranches: flake(
    [
      [12, 6, 45],
      [7, 5, 45],
    ],
    { middle: solid(3) },
  ),
  flatBranches: flake(
    [
      [13, 5, 75],
      [8, 6, 75],
    ],
    { width: 1.4 },
  ),
  eightArms: flake([[10, 5]], { arms: 8, width: 1.4 }),
  twelveArms: flake([[12, 4]], { arms: 12, width: 1.2, middle: whole => whole.add(disc(0, 0, 5)) }),
  starTips: flake([[12, 5.5]], { tip: star(6, 2.6, 1.2), middle: hexagon(5, 1.3) }),
  starMiddle: flake(
    [
      [13.5, 4],
      [9.5, 4],
    ],
    { middle: whole => whole.add(star(6, 8, 4)) },
  ),
  hearts: flake([[11, 5]], { tip: heartAt(4.6).move(0, 1), middle: whole => whole.add(heartAt(6).around(6, 30)) }),
  ring: flake([[12, 5]], { middle: whole => whole.add(ring(10, 1.3)) }),
  crossedHexagon: flake(
    [
      [14, 4],
      [6, 5],
    ],
    { middle: whole => whole.add(regular(6, 12, 0).cut(regular(6, 10.6, 0))) },
  ),
});

const cap = box(5, 3.4, 0.6, 0, -16.6).add(ring(2.4, 0.95).move(0, -19.4));
/**
 * The pattern is what gets cut out. Limiting it to radius 14.4 leaves a rim of 1.6, so patterns
 * may run past the ball; the cap is added last and stays whole.
 */
const bauble = pattern =>
  disc(0, 0, 16)
    .cut(pattern.meet(disc(0, 0, 14.4)))
    .add(cap);
/**
 * With a width of 40 the bars run past the ball and the egg, and rely on the caller to trim them.
 */
const bands = (...ys) => union(ys.map(y => box(40, 1, 0, 0, y)));
/**
 * Two points per tooth and one to close: nine teeth give 19 points, 2 apart, from x -18 to 18.
 * They alternate between y - size and y + size, so the height is twice size.
 */
const zigzag = (y, size, count = 9) =>
  line(
    Array.from({ length: count * 2 + 1 }, (_, i) => [-18 + (36 * i) / (count * 2), y + (i % 2 ? size : -size)]),
    1,
    { end: 'Butt' },
  );
/**
 * Centred on x 0: six pieces at a step of 5 stand at -12.5, -7.5 and so on up to 12.5.
 */
const row = (piece, y, count, step) =>
  union(Array.from({ length: count }, (_, i) => piece.move((i - (count - 1) / 2) * step, y)));
const long = path('M0-17C4-9 9-5 9 1C9 7 4 11 0 19C-4 11-9 7-9 1C-9-5-4-9 0-17Z');
const baubles = () => ({
  dots: bauble(bands(-5, 5).add(row(disc(0, 0, 1.7), 0, 6, 5))),
  zigzag: bauble(bands(-7, 7).add(zigzag(0, 3.4))),
  star: bauble(star(6, 10, 5).cut(star(6, 7.4, 3.7))),
  snowflake: bauble(flake([[6, 4]], { width: 1.8 }).scale(0.62)),
  stars: bauble(bands(-6, 6).add(row(star(5, 3, 1.4), 0.4, 5, 6.4))),
  heart: bauble(heartAt(13).move(0, 6.4)),
  blossom: bauble(leaf(12, 4).around(8)),
  segments: bauble(union([-10, -5, 0, 5, 10].map(x => stroke(`M0-16C${x * 1.5}-8 ${x * 1.5} 8 0 16`, 0.95)))),
  drop: long
    .cut(box(40, 1, 0, 0, -3).add(box(40, 1, 0, 0, 5), row(regular(4, 2, 0), 1, 3, 5.4)))
    .add(ring(2.2, 0.95).move(0, -18.6)),
  broadDrop: long
    .scale(1.35, 0.86)
    .cut(star(4, 9, 2.6))
    .add(ring(2.2, 0.95).move(0, -16)),
});

/**
 * Tips move down by 20 / tiers and bases by 18 / tiers, while the half width goes from 7 to 16.
 * With three tiers the tips are at -17, -10.3 and -3.7 and the bases at -4, 2 and 8, so each
 * triangle overlaps the one above. The || 1 keeps a single tier from dividing 0 by 0.
 */
const tree = tiers =>
  union(
    Array.from({ length: tiers }, (_, i) =>
      polygon([
        [0, -17 + i * (20 / tiers)],
        [7 + (i * 9) / (tiers - 1 || 1), -4 + i * (18 / tiers)],
        [-7 - (i * 9) / (tiers - 1 || 1), -4 + i * (18 / tiers)],
      ]),
    ),
  );
const trunk = box(4, 6, 0, 0, 15);
const plainTree = polygon([
  [0, -18],
  [14, 13],
  [-14, 13],
]);
/**
 * The planks widen from 4 to 27.8 with gaps of 1.4 between them; the upright bar is what holds
 * them together.
 */
const trees = () => ({
  fir: tree(3).add(box(4, 7, 0, 0, 11.4), star(5, 4, 1.7).move(0, -18)),
  starry: plainTree
    .cut(
      star(5, 2.6, 1.2).move(0, -6),
      star(5, 2.8, 1.3).move(-4, 2),
      star(5, 2.8, 1.3).move(4.4, 7),
      disc(4, 0, 1.1),
      disc(-6, 8.4, 1.2),
    )
    .add(trunk),
  garlands: plainTree
    .cut(...[-8, -2, 4, 9].map((y, i) => stroke(`M${-18} ${y - 1}Q0 ${y + 5 + i} 18 ${y - 3}`, 1)))
    .add(trunk, star(5, 3.6, 1.6).move(0, -18.6)),
  planks: union(Array.from({ length: 8 }, (_, i) => box(4 + i * 3.4, 2.4, 1.1, 0, -13 + i * 3.8))).add(
    box(1.3, 32, 0, 0, 0),
    star(5, 3.6, 1.6).move(0, -18),
  ),
  ribbon: stroke('M0-16C9-12-9-10 0-8C13-5-13-2 0 0C17 3-17 7 0 9C12 11 8 13 3 14', 1.6).add(
    star(5, 4, 1.8).move(0, -18),
  ),
  framedTwig: plainTree
    .cut(plainTree.scale(0.82).move(0, 0.6))
    .add(sprig({ height: 23, pairs: 5, size: 8, width: 2.4, angle: 62 }).move(0, 12.5), trunk),
});

/**
 * The moravian slits run from 3.4 to 15.4 along points 18 long, so both halves of a point still
 * meet at the middle and at the tip.
 */
const stars = () => ({
  nested: star(5, 18, 7.4)
    .cut(star(5, 14.4, 5.9))
    .add(star(5, 11, 4.5)),
  hollow: star(8, 18, 7).cut(star(8, 5.4, 3.4)),
  morningStar: star(4, 18, 4).add(star(4, 11, 3.4, -45)),
  moravian: polygon([
    [0, 0],
    [3.2, -6],
    [0, -18],
    [-3.2, -6],
  ])
    .around(8)
    .cut(box(0.85, 12, 0, 0, -9.4).around(8)),
  shootingStar: star(5, 9, 3.8)
    .move(11, -8)
    .add(stroke('M7-4C-2-2-10 5-16 14M4-8C-4-7-12-3-18 5M10-1C5 2-1 9-4 17', 1.5)),
  sixPointed: star(6, 18, 10.4).cut(star(6, 15.6, 9).cut(star(6, 14.2, 8.2)), disc(0, 0, 3)),
});

const bell = path('M0-14C-8-14-9-6-10 1C-10.600 5-14 7-14 10H14C14 7 10.600 5 10 1C9-6 8-14 0-14Z').add(
  disc(0, 12, 3.2),
  ring(2.6, 1).move(0, -15.6),
);
const candle = box(8, 22, 0.8, 0, 6).add(
  path('M0-16C3-12 4-10 4-8A4 4 0 0 1-4-8C-4-10-3-12 0-16Z').cut(ellipse(0, -8, 1.3, 2)),
  box(1, 3, 0, 0, -4.6),
  ellipse(0, 17, 13, 1.9),
);
const gift = box(30, 20, 0.8, 0, 8)
  .cut(box(0.9, 20, 0, -3.4, 8), box(0.9, 20, 0, 3.4, 8))
  .add(
    box(34, 6.4, 0.8, 0, -4.4).cut(box(0.9, 8, 0, -3.4, -4.4), box(0.9, 8, 0, 3.4, -4.4)),
    bow(17).scale(1, 0.8).move(0, -11.6),
  );
const sock = path('M-6-17H7V-1C7 3 13 5 13 10C13 15 8 17 3 16C-4 15-9 10-8 4Z').cut(
  box(30, 1, 0, 0, -10.4),
  stroke('M13 7C9 6 7 9 8 17M-9 8C-5 7-4 10-5 15', 1),
);
const cane = stroke('M3 18V-8A6.500 6.500 0 0 0-10-8V-5', 5).cut(
  ...[-1, 5.4, 11.8, 18].map(y =>
    line(
      [
        [-2, y + 2.4],
        [8, y - 2.4],
      ],
      1,
    ),
  ),
  line(
    [
      [0, -14],
      [6, -10],
    ],
    1,
  ),
  line(
    [
      [-7, -17],
      [-5, -11],
    ],
    1,
  ),
);
/**
 * Softened before the face is cut, so the rounding shapes the joins of head, arms and legs and
 * leaves the small eyes and buttons as drawn.
 */
const cookie = union([
  disc(0, -11, 6.6),
  box(9, 17, 4, 0, 2),
  line(
    [
      [-11, -3],
      [11, -3],
    ],
    6,
  ),
  line(
    [
      [0, 4],
      [-6, 15],
    ],
    6.6,
  ),
  line(
    [
      [0, 4],
      [6, 15],
    ],
    6.6,
  ),
])
  .soften(0.5, 1.6)
  .cut(
    disc(-2.2, -12, 0.9),
    disc(2.2, -12, 0.9),
    stroke('M-2.600-8.800Q0-6.800 2.600-8.800', 0.9),
    disc(0, -1.6, 1.1),
    disc(0, 3, 1.1),
  );
/**
 * Antlers and ears are given for one side and mirrored by both(); their first points, (4, -2) and
 * (5, 1), lie inside the head, which keeps them attached.
 */
const reindeer = union([
  ellipse(0, 6, 7, 10),
  stroke('M4-2C8-6 9-12 7-17M7.600-8C11-9 13-12 13-15M7-13C4-14 3-16 3-18', 1.5).both(),
  leaf(8, 4).turn(74).move(5, 1).both(),
]).cut(disc(-2.8, 2, 1), disc(2.8, 2, 1), ellipse(0, 11.4, 2.6, 1.9));
const snowman = disc(0, 9, 9.4)
  .add(
    disc(0, -5, 6.8),
    box(13, 1.8, 0.4, 0, -11),
    box(8.4, 7, 0.5, 0, -14.4),
    stroke('M8 5L16-1M13 1L16 3M-8 5L-16-1M-13 1L-16 3', 1.2),
  )
  .cut(
    disc(-2.4, -6.4, 0.85),
    disc(2.4, -6.4, 0.85),
    stroke('M-2.600-3Q0-1 2.600-3', 0.9),
    disc(0, 5, 1),
    disc(0, 9, 1),
    disc(0, 13, 1),
  );
/**
 * The drawings are built once, when the module loads, and bell serves twice here, so this counts
 * on cut returning a new region and leaving bell as it was.
 */
const winter = () => ({
  bell,
  decoratedBell: bell.cut(box(40, 1, 0, 0, 4.4), stroke('M-6 0Q0-4 6 0', 1)),
  candle,
  gift,
  sock,
  cane,
  cookie,
  reindeer,
  snowman,
});

const egg = path('M0-18C7-18 13-6 13 4A13 13 0 0 1-13 4C-13-6-7-18 0-18Z');
/**
 * The shrunken egg trims the pattern, so a rim of 1.5 stays uncut all round.
 */
const decorated = pattern => egg.cut(pattern.meet(egg.grow(-1.5)));
/**
 * The spots take the radii 1.3, 1.8 and 2.3 by turns. The crack bypasses decorated because it has
 * to cross the rim: its line runs from x -15 to 15, over an egg 26 wide.
 */
const eggs = () => ({
  dots: decorated(bands(-7, -1, 5).add(row(disc(0, 0, 1.4), -4, 5, 4.4), row(disc(0, 0, 1.4), 8.6, 5, 4.6))),
  zigzags: decorated(zigzag(-6, 2.2, 12).add(zigzag(0, 2.2, 12), zigzag(6, 2.2, 12))),
  flowers: decorated(bands(-6, 6).add(row(flower(5, 4.4, 3.4, 1), 0.2, 3, 9))),
  flower: decorated(flower(8, 9, 4, 2).move(0, 1)),
  leaves: decorated(bands(-8, 8).add(row(leaf(9, 3.6), 4.6, 5, 5))),
  spots: decorated(
    union(
      [
        [-5, -8],
        [4, -9],
        [0, -2],
        [-8, 2],
        [7, 1],
        [-3, 7],
        [5, 9],
        [-1, 13],
      ].map(([x, y], i) => disc(x, y, 1.3 + (i % 3) * 0.5)),
    ),
  ),
  cracked: egg.cut(
    line(
      Array.from({ length: 11 }, (_, i) => [-15 + i * 3, i % 2 ? 2.6 : -1.6]),
      1.2,
    ),
  ),
});
const rabbit = union([ellipse(0, 8, 10, 9), ellipse(-4, -9, 3, 9).turn(-8), ellipse(4, -9, 3, 9).turn(8)]).cut(
  disc(-3.4, 6, 1),
  disc(3.4, 6, 1),
  stroke('M-1.600 9.600H1.600M0 9.600V12M0 12Q-2 14-4 12.600M0 12Q2 14 4 12.600', 0.85),
  ellipse(-4, -9, 0.9, 5.6).turn(-8),
  ellipse(4, -9, 0.9, 5.6).turn(8),
);
const chick = path('M-12 0L-9 4L-6 0L-3 4L0 0L3 4L6 0L9 4L12 0C13 10 7 17 0 17C-7 17-13 10-12 0Z')
  .add(
    disc(0, -7, 9).cut(box(40, 12, 0, 0, 4.6)),
    polygon([
      [8, -8],
      [12.6, -6.4],
      [8, -4.4],
    ]),
  )
  .cut(disc(4, -8.6, 1));

/** Holes along its edge, at equal distances. */
const even = (outline, count) => {
  // Only the first ring is followed, as a flat list of x and y by turns. At 2.8 inside the edge,
  // holes of radius 0.85 leave 1.95 of material.
  const ring = outline.grow(-2.8).rings[0];
  const stops = [];
  const sides = ring.length / 2;
  const at = i => [ring[(i % sides) * 2], ring[(i % sides) * 2 + 1]];
  const lengths = Array.from({ length: sides }, (_, i) => Math.hypot(at(i + 1)[0] - at(i)[0], at(i + 1)[1] - at(i)[1]));
  const step = lengths.reduce((sum, length) => sum + length, 0) / count;
  // The distance from the start of the current side to the next hole; it carries over, so the
  // spacing doesn't restart at corners. With a step of 5 and sides of 4 and 7, holes fall at 0 on
  // the first and at 1 and 6 on the second, leaving 4 for the third.
  let left = 0;
  lengths.forEach((length, i) => {
    // After a side, left is never below zero, so a side of length 0 is skipped and the division is
    // never by zero.
    for (; left < length; left += step) {
      const part = left / length;
      stops.push(disc(at(i)[0] + (at(i + 1)[0] - at(i)[0]) * part, at(i)[1] + (at(i + 1)[1] - at(i)[1]) * part, 0.85));
    }
    left -= length;
  });
  return outline.cut(union(stops));
};
/**
 * In pair, a heart of 20 is cut out and one of 18 put in its place, which leaves a gap around it.
 * In fourTogether the tip of heartAt is on the origin, so the four turn about their tips and meet
 * there.
 */
const hearts = () => ({
  nested: heart(36).cut(heart(29).move(0, -0.4)).add(heart(21).move(0, -0.6)),
  dotted: even(heart(36), 30),
  flower: heart(36)
    .cut(heart(30).cut(heart(27.6)))
    .cut(flower(6, 7, 4.4, 1.5).move(0, -2)),
  arrow: heart(30).add(
    line(
      [
        [-20, 12],
        [-8, 4],
      ],
      1.5,
    ),
    line(
      [
        [8, -5],
        [20, -13],
      ],
      1.5,
    ),
    polygon([
      [20, -13],
      [14, -13.6],
      [17.4, -8.4],
    ]),
    line(
      [
        [-20, 12],
        [-20, 8],
      ],
      1.3,
    ),
    line(
      [
        [-20, 12],
        [-16, 13],
      ],
      1.3,
    ),
  ),
  pair: heart(24).move(-6, 3).cut(heart(20).move(7, -4)).add(heart(18).move(7, -4)),
  woven: heart(36).cut(
    union(
      [-12, -6, 0, 6, 12].flatMap(at => [
        line(
          [
            [at - 20, -20],
            [at + 20, 20],
          ],
          0.95,
        ),
        line(
          [
            [at + 20, -20],
            [at - 20, 20],
          ],
          0.95,
        ),
      ]),
    ).meet(heart(31)),
  ),
  lock: heart(34)
    .cut(
      disc(0, -4, 3.4),
      polygon([
        [-1.4, -3],
        [1.4, -3],
        [2.8, 6],
        [-2.8, 6],
      ]),
    )
    .add(stroke('M-7-11V-16A7 7 0 0 1 7-16V-11', 2.4)),
  fourTogether: heartAt(17)
    .around(4, 45)
    .cut(disc(0, 0, 1.2)),
  threeBound: union([heart(15).move(-11, 3), heart(15).move(11, 3), heart(20).move(0, -5)]).add(
    stroke('M-11 8Q0 16 11 8', 1.2),
    stroke('M0 3V12', 1.2),
  ),
});

const pumpkin = union([
  ellipse(-9, 3, 8, 11),
  ellipse(9, 3, 8, 11),
  ellipse(0, 3, 8, 12),
  path('M-2-7C-1-12-2-14-4-16L0-18C3-15 3-11 2-7Z'),
]);
const face = polygon([
  [-9, -1],
  [-3, -1],
  [-6, -6],
]).add(
  polygon([
    [9, -1],
    [3, -1],
    [6, -6],
  ]),
  polygon([
    [-1.4, 3],
    [1.4, 3],
    [0, 0.6],
  ]),
  path('M-10 5L-6 7L-4 5.600L0 7.600L4 5.600L6 7L10 5C8 11 4 12 0 12C-4 12-8 11-10 5Z'),
);
const bat = path(
  'M0-3L-2-7L-3-4C-8-9-14-9-19-5C-15-4-14-1-14 2C-11 0-8 1-7 4C-5 2-2 3 0 7C2 3 5 2 7 4C8 1 11 0 14 2C14-1 15-4 19-5C14-9 8-9 3-4L2-7Z',
);
const ghost = path('M0-18C-8-18-12-12-12-4V17L-8 13L-4 17L0 13L4 17L8 13L12 17V-4C12-12 8-18 0-18Z').cut(
  ellipse(-4, -7, 1.7, 2.6),
  ellipse(4, -7, 1.7, 2.6),
  ellipse(0, 0, 2, 2.8),
);
const cobweb = union([
  ...Array.from({ length: 8 }, (_, i) => line([[0, 0], polar(18, i * 45)], 1)),
  ...[6, 11, 16.4].map(radius =>
    stroke(
      Array.from({ length: 8 }, (_, i) => {
        // Each thread runs from spoke to spoke as a quadratic curve. Its control point, halfway
        // between at 0.76 of the radius, pulls it inwards: at radius 11 the middle lies at about
        // 9.3. Only the first piece names a starting point, as the next ones go on from the last
        // end.
        const [x, y] = polar(radius, i * 45);
        const [cx, cy] = polar(radius * 0.76, i * 45 + 22.5);
        const [nx, ny] = polar(radius, i * 45 + 45);
        return `${i ? '' : `M${x} ${y}`}Q${cx} ${cy} ${nx} ${ny}`;
      }).join(''),
      0.95,
    ),
  ),
]);
const hat = path('M-19 12C-12 9-9 9-8 8L-1-13L7-17L4-10L9 8C11 9 14 9 19 12C10 17-10 17-19 12Z').cut(
  path('M-8.400 5.600L8.600 5.600L9.400 8.600C4 10.400-4 10.400-9.400 8.600Z').cut(
    box(5, 3, 0, 0, 7.6).cut(box(3, 1.4, 0, 0, 7.6)),
  ),
);
const autumn = () => ({
  pumpkin: pumpkin.cut(stroke('M-4-7C-7 0-7 6-4 13M4-7C7 0 7 6 4 13', 0.95)),
  pumpkinFace: pumpkin.cut(face),
  bat,
  ghost,
  cobweb,
  hat,
  coffin: polygon([
    [-9, -12],
    [9, -12],
    [14, -4],
    [12, 17],
    [-12, 17],
    [-14, -4],
  ]).cut(box(2, 14, 0, 0, 1), box(9, 2, 0, 0, -2.6)),
});

const balloon = path('M0-17C8-17 12-11 12-5C12 2 5 9 0 11C-5 9-12 2-12-5C-12-11-8-17 0-17Z')
  .add(
    polygon([
      [-2, 13.4],
      [2, 13.4],
      [0, 10],
    ]),
  )
  .cut(stroke('M5-12C8-10 8.600-7 8.400-5', 1.1));
const string = stroke('M0 13C-3 17 3 19 0 24', 1);
const burst = (rays, ...lengths) =>
  union(
    Array.from({ length: rays }, (_, i) => {
      // The lengths repeat by turns: 16 rays with 17 and 12 alternate long and short.
      const length = lengths[i % lengths.length];
      // Rays begin 5 from the centre and leave it open. The bead's edge starts 0.3 past the ray's
      // last point, so the join rests on the line's end reaching beyond that point.
      return line([polar(5, (i * 360) / rays), polar(length, (i * 360) / rays)], 1.3).add(
        disc(...polar(length + 1.4, (i * 360) / rays), 1.1),
      );
    }),
  );
/**
 * The joins are thin: the upper tier enters the lower by 0.1, the candles enter the tier by 0.3
 * and the flames overlap the candles by 0.1. Moving or shrinking a part can separate them.
 */
const cake = box(32, 11, 1, 0, 12)
  .add(box(24, 10, 1, 0, 1.6).cut(stroke('M-12 0Q-9 4-6 0Q-3 4 0 0Q3 4 6 0Q9 4 12 0', 0.95)))
  .cut(stroke('M-16 9.500Q-12 14-8 9.500Q-4 14 0 9.500Q4 14 8 9.500Q12 14 16 9.500', 0.95))
  .add(
    ...[-7, 0, 7].map(x =>
      box(1.8, 7, 0.4, x, -6.6).add(
        path('M0-3.400C1.400-1.600 1.600-.600 1.600 0A1.600 1.600 0 0 1-1.600 0C-1.600-.600-1.400-1.600 0-3.400Z').move(
          x,
          -11.6,
        ),
      ),
    ),
  );
const pennants = count =>
  stroke('M-18-6Q0 4 18-6', 1.2).add(
    ...Array.from({ length: count }, (_, i) => {
      // Spread from -15 to 15. Needs a count of at least 2, since 1 would divide 0 by 0.
      const x = -15 + (30 * i) / (count - 1);
      // The height of the string at x: its curve starts at -6 and sinks to -1 in the middle, so
      // the pennant at x 15 hangs from about -4.5.
      const y = -6 + 5 * (1 - (x / 18) ** 2);
      return polygon([
        [x - 2.7, y],
        [x + 2.7, y],
        [x, y + 8],
      ]);
    }),
  );
const lantern = ellipse(0, 0, 14, 10)
  .cut(stroke('M0-12C-8-6-8 6 0 12M0-12C8-6 8 6 0 12M0-12V12', 0.95).meet(ellipse(0, 0, 13, 8.8)))
  .add(
    box(9, 2.6, 0.4, 0, -10.6),
    box(9, 2.6, 0.4, 0, 10.6),
    line(
      [
        [0, -17],
        [0, -10],
      ],
      1.2,
    ),
    ...[-2.6, 0, 2.6].map(x =>
      line(
        [
          [x, 11],
          [x, 19],
        ],
        1,
      ),
    ),
  );
/**
 * The usual hole suits label, whose top is at -17: it leaves 2.3 above the hole. Round tags pass
 * their own.
 */
const tag = (shape, hole = disc(0, -13, 1.7)) => shape.cut(hole);
const label = path('M-10-10L-5-17H5L10-10V17H-10Z').soften(0.8);
/**
 * The flake on its tag is drawn 2.2 wide because scaling by 0.36 brings that down to 0.8.
 */
const parties = () => ({
  balloon: balloon.add(string),
  balloons: union([
    balloon.scale(0.62).turn(-14).move(-10, -4),
    balloon.scale(0.68).move(0, -9),
    balloon.scale(0.62).turn(14).move(10, -4),
    stroke('M-8 4C-6 10-2 14 0 19M0-1V19M8 4C6 10 2 14 0 19', 0.95),
  ]),
  firework: burst(16, 17, 12),
  denseFirework: burst(8, 17).add(burst(8, 13).turn(22.5), star(8, 6.4, 4)),
  cake,
  pennants: pennants(6),
  lantern,
  heartTag: tag(label.cut(heartAt(11).move(0, 8))),
  starTag: tag(label.cut(star(5, 6, 2.6).move(0, 3))),
  snowflakeTag: tag(
    label.cut(
      flake(
        [
          [10, 6],
          [5, 4],
        ],
        { width: 2.2 },
      )
        .scale(0.36)
        .move(0, 3),
    ),
  ),
  roundTag: tag(disc(0, 0, 17).cut(ring(15, 1)), disc(0, -10.6, 1.7)),
  scallopedTag: tag(
    curve(angle => 16 + 1.4 * Math.cos((angle * 16 * Math.PI) / 180), 900),
    disc(0, -11, 1.7),
  ).cut(heartAt(13).move(0, 8)),
  weddingRings: ring(9.6, 2.2)
    .move(-5.6, 4)
    .add(
      ring(9.6, 2.2).move(5.6, 4),
      polygon([
        [-9, -6],
        [-5.6, -10.4],
        [-2.2, -6],
        [-5.6, -3],
      ]),
    ),
  cup: path('M-9-17H9L7-3C6 1 3 2 1 2.400V12H6V15H-6V12H-1V2.400C-3 2-6 1-7-3Z').cut(
    line(
      [
        [-8, -10],
        [8, -10],
      ],
      0.95,
    ),
  ),
  partyHat: polygon([
    [0, -15],
    [10, 16],
    [-10, 16],
  ])
    .cut(
      ...[-4, 3, 10].map(y =>
        line(
          [
            [-12, y + 3],
            [12, y - 3],
          ],
          1,
        ),
      ),
    )
    .add(star(4, 4.6, 1.8).move(0, -16), box(23, 2.6, 1, 0, 16)),
});

/**
 * The names are dropped and only the order remains: Object.values gives the drawings as they are
 * written, group by group, and the catalogue is matched to them by position. A new drawing
 * therefore needs its entry at the same place. A name that is a whole number would jump to the
 * front of its group.
 */
export const festival = () =>
  [
    snowflakes(),
    baubles(),
    trees(),
    stars(),
    winter(),
    eggs(),
    { rabbit, chick },
    hearts(),
    autumn(),
    parties(),
  ].flatMap(Object.values);
