// Frames: forty with corners, the others round.
import { heart } from './basic.mjs';
import { bow, flower, heartAt, leaf, petal, sprig, twig } from './motifs.mjs';
import { box, curve, disc, ellipse, path, polar, polygon, regular, ring, star, stroke, union } from './region.mjs';

const frame = (width, height, band, radius = 0) =>
  box(width, height, radius).cut(box(width - 2 * band, height - 2 * band, Math.max(0, radius - band)));

/** The same piece at all four corners, looking outwards. */
const corners = (piece, x, y) =>
  union([piece.move(x, y), piece.mirror().move(-x, y)]).add(
    union([piece.scale(1, -1).move(x, -y), piece.scale(-1, -1).move(-x, -y)]),
  );

/** Pieces along the sides of a rectangle, evenly and with one at each corner. */
const along = (piece, width, height, step) => {
  const parts = [];
  const [columns, rows] = [Math.round(width / step), Math.round(height / step)];
  for (let i = 0; i < columns; i++) {
    const x = -width / 2 + (width * i) / columns;
    parts.push(piece(0).move(x, -height / 2), piece(180).move(-x, height / 2));
  }
  for (let i = 0; i < rows; i++) {
    const y = -height / 2 + (height * i) / rows;
    parts.push(piece(90).move(width / 2, y), piece(270).move(-width / 2, -y));
  }
  return union(parts);
};
const beads = radius => () => disc(0, 0, radius);
const turned = piece => degrees => piece.turn(degrees);

/** Straight sides whose corners are cut in one way or another. */
const plaque = (width, height, corner, kind) => {
  const plain = box(width, height);
  const at = piece => corners(piece, width / 2, -height / 2);
  if (kind === 'hollow') return plain.cut(at(disc(0, 0, corner)));
  if (kind === 'step')
    return plain.cut(at(box(2 * corner, 2 * corner))).add(at(box(corner * 1.1, corner * 1.1, 0, -corner, corner)));
  if (kind === 'slant') return plain.cut(at(box(corner * 2, corner * 2).turn(45)));
  if (kind === 'ear')
    return plain.cut(at(disc(0, 0, corner))).add(at(disc(-corner * 0.5, corner * 0.5, corner * 0.62)));
  return plain;
};
const hollowed = (outline, band) => outline.cut(outline.grow(-band, 'Miter'));
const doubled = (outline, band, gap, inner) =>
  hollowed(outline, band)
    .add(hollowed(outline.grow(-band - gap, 'Miter'), inner))
    .add(
      // Bridges hold the inner frame.
      box(1.6, gap + 1).move(0, outline.box.y + band + gap / 2),
      box(1.6, gap + 1).move(0, -outline.box.y - band - gap / 2),
      box(gap + 1, 1.6).move(outline.box.x + band + gap / 2, 0),
      box(gap + 1, 1.6).move(-outline.box.x - band - gap / 2, 0),
    );

/** Two scrolls that leave a corner along its sides, for the upper right one. */
const scroll = stroke('M1 0C-4-1-9 0-10 4C-10.700 7-8 9-6 8C-4.400 7-5 4.800-6.600 5.200', 1.3).add(
  disc(-6.4, 5.4, 1.1),
);
const flourish = scroll
  .add(
    scroll.map((x, y) => [-y, -x]),
    disc(0, 0, 1.6),
  )
  .scale(0.9);
const scrolled = (width, height) =>
  frame(width, height, 1.4).add(corners(flourish, width / 2 - 1.2, -height / 2 + 1.2));

const withCorner = (piece, { width = 37, height = 27, band = 1.4 } = {}) =>
  frame(width, height, band)
    .cut(corners(box(9, 9), width / 2, -height / 2))
    .add(corners(piece, width / 2 - 4.2, -height / 2 + 4.2));

const leafCorner = union([leaf(8, 3.4), leaf(7, 3).turn(-48), leaf(7, 3).turn(48), disc(0, 0, 1.5)]).turn(45);

export const cornered = () =>
  Object.values({
    plain: frame(38, 28, 2),
    rounded: frame(38, 28, 2.4, 5),
    double: doubled(box(38, 28), 1.2, 1.4, 1),
    roundedDouble: doubled(box(38, 28, 4), 1.2, 1.4, 1),
    hollowCorners: hollowed(plaque(38, 28, 5, 'hollow'), 1.8),
    steppedCorners: hollowed(plaque(38, 28, 3.4, 'step'), 1.6),
    slantedCorners: hollowed(plaque(38, 28, 4, 'slant'), 1.8),
    doubleHollowCorners: doubled(plaque(38, 28, 5, 'hollow'), 1.1, 1.3, 1),
    doubleSlantedCorners: doubled(plaque(38, 28, 4, 'slant'), 1.1, 1.3, 1),
    earedCorners: hollowed(plaque(38, 28, 4.6, 'ear'), 1.4),
    beads: frame(35, 25, 1.6).add(along(beads(1.5), 35, 25, 3.6)),
    stars: frame(34, 24, 1.8).add(along(turned(star(4, 2.2, 0.95, -90)), 34, 24, 4.8)),
    scallops: box(35, 25)
      .add(along(beads(2), 35, 25, 3.4))
      .cut(box(31, 21)),
    stamp: box(38, 28).cut(along(beads(1.6), 38, 28, 4.2), box(30, 20)),
    leaves: frame(34, 24, 1.5).add(along(turned(leaf(3.6, 2.4)), 34, 24, 3.4)),
    hearts: frame(33, 23, 1.5).add(along(turned(heartAt(3.6)), 33, 23, 4.6)),
    spikes: along(
      turned(
        polygon([
          [-2, 1.1],
          [0, -2.1],
          [2, 1.1],
        ]),
      ),
      35,
      25,
      3.9,
    ).add(frame(36, 26, 1.4)),
    beadHoles: frame(38, 28, 4.6).cut(along(beads(0.9), 33.4, 23.4, 2.9)),
    rhombusHoles: frame(38, 28, 5).cut(along(turned(regular(4, 1.5, 0)), 33, 23, 3.6)),
    leafHoles: frame(38, 28, 5).cut(along(turned(leaf(3, 1.9).move(0, 1.5)), 33, 23, 3.2)),
    scrolls: scrolled(38, 28),
    leafCorners: withCorner(leafCorner.move(-1, 1)),
    flowerCorners: withCorner(flower(5, 4.6, 3.6, 1.1)),
    heartCorners: withCorner(heart(8)),
    starCorners: withCorner(star(5, 4.6, 2)),
    ringCorners: withCorner(ring(4, 1.2).add(disc(0, 0, 1.5), box(8, 1).turn(45))),
    rhombusCorners: withCorner(
      regular(4, 5, 0)
        .cut(regular(4, 3.2, 0))
        .add(regular(4, 1.6, 0), box(8, 0.9), box(0.9, 8)),
    ),
    uprightLeafCorners: withCorner(leafCorner.move(-1, 1), { width: 28, height: 38 }),
    uprightScrolls: scrolled(29, 38),
    bulging: hollowed(path('M-19-12C-12-12-8-15 0-15C8-15 12-12 19-12V12C12 12 8 15 0 15C-8 15-12 12-19 12Z'), 1.8),
    bracketed: hollowed(
      path('M-19-10C-15-10-14-14-10-14H10C14-14 15-10 19-10V10C15 10 14 14 10 14H-10C-14 14-15 10-19 10Z'),
      1.7,
    ),
    curved: hollowed(
      path(
        'M-19 0C-19-5-15-5-14-9C-13-13-8-11-5-13C-3-14.500-1-16 0-16C1-16 3-14.500 5-13C8-11 13-13 14-9C15-5 19-5 19 0C19 5 15 5 14 9C13 13 8 11 5 13C3 14.500 1 16 0 16C-1 16-3 14.500-5 13C-8 11-13 13-14 9C-15 5-19 5-19 0Z',
      ),
      1.8,
    ),
    ticket: box(38, 22, 2)
      .cut(union([disc(-19, 0, 4), disc(19, 0, 4)]))
      .cut(box(25, 17, 1)),
    perforatedTicket: box(38, 20)
      .cut(union([-8, -4, 0, 4, 8].flatMap(y => [disc(-19, y, 1.3), disc(19, y, 1.3)])))
      .cut(box(31, 15)),
    tag: hollowed(path('M-12-10H19V10H-12L-19 3V-3Z').soften(1), 1.8).add(ring(2.4, 1.1).move(-13.4, 0)),
    ribbon: union([
      hollowed(box(26, 14, 0, 0, -1), 1.7),
      hollowed(
        polygon([
          [-19, -4],
          [-13, -4],
          [-13, 10],
          [-19, 10],
          [-16, 3],
        ]),
        1.3,
      ).both(),
    ]),
    pennant: hollowed(path('M-17-14H17V8C10 8 4 11 0 15C-4 11-10 8-17 8Z').soften(0.8), 1.8),
    bow: frame(36, 25, 1.6)
      .add(bow(16).move(0, -12.5))
      .cut(disc(0, -12.5, 0.7)),
    twigs: frame(34, 24, 1.5).add(corners(twig({ height: 15, count: 8, size: 4.4, stem: 1 }).turn(-82), 15.5, -12)),
    crossedSquares: frame(30, 30, 1.6)
      .turn(45)
      .scale(0.92)
      .add(frame(27, 27, 1.6)),
  });

/** A piece that points outwards, so many times on a circle. */
const on = (radius, piece, count, start = 0) => piece.move(0, -radius).around(count, start);
const wave = (waves, radius, depth) => curve(angle => radius + depth * Math.cos((angle * waves * Math.PI) / 180), 1080);
const wreath = (radius, piece, count, band = 1) => ring(radius + band / 2, band).add(on(radius, piece, count));
/** Leaves that follow the ring. */
const laurel = (radius, size, width, count, tilt = 58) => {
  const one = leaf(size, width).turn(tilt);
  const other = leaf(size, width).turn(180 - tilt);
  return ring(radius + 0.5, 1).add(on(radius, one, count), on(radius, other, count, 180 / count));
};
/** Open at its top: two branches that meet below. */
const branches = (radius, size, count, shape = leaf, reach = 150) => {
  const arc = Array.from({ length: 41 }, (_, i) => polar(radius, 90 - (reach * i) / 40));
  const parts = [stroke(arc.map(([x, y], i) => `${i ? 'L' : 'M'}${x} ${y}`).join(''), 1)];
  for (let i = 0; i < count; i++) {
    const degrees = 90 - reach * (0.06 + (0.92 * i) / count);
    const [x, y] = polar(radius, degrees);
    parts.push(
      shape(size, size * 0.46)
        .turn(degrees + (i % 2 ? 32 : -32))
        .move(x, y),
    );
  }
  const [x, y] = polar(radius, 90 - reach);
  parts.push(
    shape(size, size * 0.46)
      .turn(90 - reach)
      .move(x, y),
  );
  return union(parts).both();
};
const berries = (radius, size) =>
  union([disc(0, -radius, size), disc(-size * 1.7, -radius + 0.5, size), disc(size * 1.7, -radius + 0.5, size)]);
const braid = (radius, depth, waves, width = 1.1) => {
  const strand = phase =>
    stroke(
      `${Array.from({ length: 541 }, (_, i) => {
        const degrees = (i * 360) / 540;
        const [x, y] = polar(radius + depth * Math.cos(((degrees + phase) * waves * Math.PI) / 180), degrees);
        return `${i ? 'L' : 'M'}${x} ${y}`;
      }).join('')}Z`,
      width,
    );
  return strand(0).add(strand(180 / waves));
};

export const round = () =>
  Object.values({
    ring: ring(19, 1.8),
    doubleRing: ring(19, 1.2).add(
      ring(16.4, 1.2),
      box(1.2, 38).turn(45).add(box(1.2, 38).turn(-45)).meet(ring(18.6, 3.6)),
    ),
    scallopedEdge: wave(24, 18, 1).cut(disc(0, 0, 15.4)),
    wavyRing: wave(12, 17.4, 1.6).cut(wave(12, 15.3, 1.6)),
    eightWaves: wave(8, 17, 2).cut(disc(0, 0, 13.4)),
    beads: ring(17.4, 1.4).add(on(17.4, disc(0, 0, 1.6), 24)),
    mixedBeads: ring(17, 1.2).add(on(17, disc(0, 0, 2), 16), on(15.2, disc(0, 0, 1), 16, 11.25)),
    beadHoles: disc(0, 0, 19).cut(on(16.4, disc(0, 0, 1.3), 24), disc(0, 0, 13.6)),
    leafHoles: disc(0, 0, 19).cut(on(16.3, leaf(3.4, 1.9).move(0, 1.7), 28), disc(0, 0, 13.4)),
    heartHoles: disc(0, 0, 19).cut(on(16.2, heartAt(3.3).move(0, 1.5), 20), disc(0, 0, 13.2)),
    starHoles: disc(0, 0, 19).cut(on(15.8, star(5, 2.6, 1.25), 14), disc(0, 0, 12.2)),
    rhombusHoles: disc(0, 0, 19).cut(on(16.2, regular(4, 1.9, 0), 20), disc(0, 0, 13.2)),
    laurel: laurel(15.6, 5, 2.3, 16),
    broadLaurel: laurel(15, 6, 3, 12),
    fineLaurel: laurel(16, 4, 2, 22, 50),
    tightLaurel: laurel(14.6, 7, 2.4, 14, 62),
    branches: branches(15.4, 5.4, 16),
    broadBranches: branches(15, 6.4, 12, leaf, 135),
    fineBranches: branches(15.6, 4.2, 20, petal, 160),
    roundLeafBranches: branches(15.6, 5.2, 14, (length, width) => leaf(length * 0.9, width * 1.7, 0.6), 145),
    laurelWithBerries: laurel(15.4, 5, 2.2, 14).add(on(15.4, berries(0, 0.8).move(0, -2.6), 7, 12)),
    branchesWithBow: branches(15.4, 5, 14).add(bow(13).move(0, 15.6)),
    laurelWithBow: laurel(15.6, 4.6, 2.2, 16).add(bow(13).move(0, 15.4)),
    flowers: ring(16.6, 1.2).add(on(16, flower(5, 3.4, 2.7, 0.8), 10)),
    flowersAndLeaves: ring(16.4, 1.2).add(
      on(15.8, flower(6, 4, 2.6, 1), 6),
      on(15.8, leaf(4, 2), 12, 15),
      on(15.8, leaf(4, 2).turn(180), 12, 15),
    ),
    branchesWithFlowers: branches(15.2, 4.8, 12, leaf, 120).add(
      flower(5, 5, 4, 1.2).move(0, 15),
      flower(5, 3.6, 3, 0.9).move(-6.6, 13.6),
      flower(5, 3.6, 3, 0.9).move(6.6, 13.6),
    ),
    hearts: wreath(15.4, heartAt(4), 14),
    stars: wreath(15, star(5, 2.8, 1.2).move(0, -2), 12),
    spikes: wreath(
      15.6,
      polygon([
        [-1.8, 0.4],
        [0, -3.6],
        [1.8, 0.4],
      ]),
      24,
      1.4,
    ),
    leaves: wreath(14.6, leaf(4.6, 2.2), 20, 1.4),
    petals: wreath(14.4, petal(4.8, 4.2), 16, 1.4),
    rings: wreath(15, ring(2.2, 1).move(0, -1.6), 18, 1.2),
    pendants: wreath(
      14.6,
      ring(2.6, 1)
        .add(disc(0, 0, 0.8))
        .move(0, -2.2),
      14,
      1.2,
    ).add(on(14.6, box(0.9, 2.4, 0, 0, -1.1), 14)),
    rays: wreath(15.2, box(1.6, 6, 0.7, 0, -1), 24, 1.4),
    sunburst: star(24, 19, 16.4).cut(disc(0, 0, 14.6)),
    sixteenPoints: star(16, 19, 15.6).cut(star(16, 16.6, 13.4)),
    twelvePoints: star(12, 19, 15).cut(disc(0, 0, 13)),
    eightPoints: star(8, 19, 15.4).cut(star(8, 16.4, 13)),
    braid: braid(16.6, 1.6, 12),
    broadBraid: braid(16, 2, 8, 1.3),
    fineBraid: braid(17, 1.2, 18, 0.95).add(ring(14.9, 1)),
    beadedBraid: braid(16.4, 1.5, 10)
      .cut(disc(0, 0, 13.6))
      .add(on(16.4, disc(0, 0, 0.9), 10, 18)),
    eightLoops: on(14, disc(0, 0, 5), 8)
      .cut(on(14, disc(0, 0, 3.6), 8))
      .add(ring(14.6, 1.2)),
    sixLoops: on(13.4, disc(0, 0, 5.4), 6)
      .cut(on(13.4, disc(0, 0, 4.1), 6))
      .add(ring(14, 1.2)),
    scallops: on(14.4, disc(0, 0, 4.5), 12)
      .cut(disc(0, 0, 14.6))
      .add(ring(15.8, 1.4)),
    wavesAndBeads: wave(10, 17.4, 1.5)
      .cut(wave(10, 16, 1.5))
      .add(ring(14.6, 1.1), on(15.9, disc(0, 0, 1), 10)),
    blossoms: on(15.6, flower(8, 3.3, 1.8, 0.8), 12).add(ring(16.2, 1)),
    sprouts: ring(15.4, 1.2).add(
      on(15.4, sprig({ height: 3.6, pairs: 1, size: 2.4, angle: 55, first: 0.1, stem: 0.9 }), 18),
    ),
    buds: ring(15.4, 1.3).add(on(15.6, path('M-2.600 0C-2.600-4 2.600-4 2.600 0Z').add(disc(0, -3.2, 0.9)), 18)),
    archHoles: disc(0, 0, 19).cut(
      on(16.2, path('M-1.900 1.500C-1.900-1.900 1.900-1.900 1.900 1.500Z'), 20),
      disc(0, 0, 13.4),
    ),
    octagons: regular(8, 19, 22.5)
      .cut(regular(8, 16.8, 22.5))
      .add(regular(8, 15.6, 0).cut(regular(8, 14, 0))),
    dodecagon: regular(12, 19, 15).cut(disc(0, 0, 15)),
    hexagons: regular(6, 19)
      .cut(regular(6, 17))
      .add(regular(6, 17.2, 0).cut(regular(6, 15.4, 0))),
    hexagram: regular(3, 19)
      .add(regular(3, 19, 90))
      .cut(regular(3, 15.6).add(regular(3, 15.6, 90))),
    oval: ellipse(0, 0, 14, 19).cut(ellipse(0, 0, 12.4, 17.4)),
    doubleOval: ellipse(0, 0, 14, 19)
      .cut(ellipse(0, 0, 12.8, 17.8))
      .add(
        ellipse(0, 0, 11.4, 16.4).cut(ellipse(0, 0, 10.3, 15.3)),
        box(1.4, 3.4, 0, 0, -17),
        box(1.4, 3.4, 0, 0, 17),
        box(3.4, 1.4, 0, -12, 0),
        box(3.4, 1.4, 0, 12, 0),
      ),
    lyingOval: ellipse(0, 0, 19, 13).cut(ellipse(0, 0, 17.2, 11.2)),
    crosses: disc(0, 0, 17)
      .cut(disc(0, 0, 15.6))
      .add(on(16.2, union([box(1, 4.4, 0.4), box(4.4, 1, 0.4)]).turn(45), 12)),
    beadsAndBars: ring(18.8, 1.1).add(
      ring(15.2, 1.1),
      on(16.4, disc(0, 0, 1.35), 16),
      on(16.4, box(0.9, 3.4), 16, 11.25),
    ),
  });
