// Squares that can be laid side by side without an end: what one edge cuts off goes on at the other.
import { heartAt, leaf } from './motifs.mjs';
import { box, disc, ellipse, line, polygon, random, Region, regular, ring, star, union } from './region.mjs';

/**
 * The square is centred on the origin, so it runs from -20 to 20. The steps of 10 and 5 written
 * out in waves and herringbone go evenly into 40; with another side they must be chosen anew.
 */
const SIDE = 40;

/** A piece in each cell; every other row may stand half a cell to the right. What runs over an edge comes in again. */
const tiled = (piece, columns, rows, { shift = 0, at = () => piece } = {}) => {
  // Five columns are 8 wide, so a piece drawn around the origin lands at 0.5 * 8 - 20 = -16 in
  // column 0. With a shift of 0.5 the last piece of an odd row lands at 5 * 8 - 20 = 20, right on
  // the edge, and wrapped brings its other half in at the left.
  const [width, height] = [SIDE / columns, SIDE / rows];
  const parts = [];
  // Runs row by row and calls at once per cell. An at that draws random numbers, as in truchet,
  // gives another picture if this order changes.
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++)
      parts.push(
        at(column, row).move((column + 0.5 + shift * (row % 2)) * width - SIDE / 2, (row + 0.5) * height - SIDE / 2),
      );
  return wrapped(new Region(parts.flatMap(one => one.rings)));
};
/**
 * Lays the region down nine times, once in place and once in each neighbouring square, then keeps
 * the middle. One round of neighbours is enough while nothing sticks out by more than a whole
 * side.
 */
const wrapped = region => {
  const copies = [-SIDE, 0, SIDE].flatMap(x => [-SIDE, 0, SIDE].map(y => region.move(x, y)));
  return union(copies).meet(box(SIDE, SIDE));
};
/** The other way round: a sheet with holes. */
const sheet = region => box(SIDE, SIDE).cut(region);

const scale = radius => disc(0, 0, radius).cut(ring(radius * 0.76, 0.95));
/** Rows of discs, each half hidden by the row below. */
const scales = (count, make) => {
  // Discs touch sideways and rows stand one radius apart. A count of 4 gives radius 5 and 8 rows
  // to the side, an even number, so the half steps of the odd rows go on across the edge.
  const radius = SIDE / count / 2;
  let all = new Region();
  // Starts and ends outside the square because this pattern can't go through wrapped: uniting
  // copies would lose which disc hides which.
  for (let row = -1; row <= count * 2 + 1; row++)
    for (let column = -1; column <= count; column++) {
      // Row -1 gives a remainder of -1, which still counts as true, so it is set off like the
      // other odd rows.
      const place = [(column + (row % 2 ? 0.5 : 0)) * 2 * radius - SIDE / 2 + radius, row * radius - SIDE / 2];
      // The full disc is cut out of what lies above before the smaller drawn one goes in. That
      // hides the upper row and leaves a gap of 0.9 around shapes made with radius - 0.9.
      all = all.cut(disc(...place, radius)).add(make(radius).move(...place));
    }
  return all.meet(box(SIDE, SIDE));
};
const arches = radius => disc(0, 0, radius - 0.9).cut(ring(radius * 0.62, 0.9));

/**
 * Throws points at random and keeps those far enough from the ones already found. It gives up
 * after 4000 tries, so a large distance can yield fewer than count.
 */
const points = (count, seed, distance) => {
  const next = random(seed);
  const found = [];
  for (let tries = 0; found.length < count && tries < 4000; tries++) {
    const [x, y] = [(next() - 0.5) * SIDE, (next() - 0.5) * SIDE];
    // Measures the short way round: 19 and -19 are 38 apart inside the square but 2 apart across
    // the edge.
    const gap = (a, b) => Math.min(Math.abs(a - b), SIDE - Math.abs(a - b));
    if (found.every(([px, py]) => Math.hypot(gap(px, x), gap(py, y)) > distance)) found.push([x, y]);
  }
  return found;
};
/** What lies nearer to one point than to all others, also across the edges. */
const cells = (count, seed, distance, gap, round) => {
  const own = points(count, seed, distance);
  const all = own.flatMap(([x, y]) => [-SIDE, 0, SIDE].flatMap(dx => [-SIDE, 0, SIDE].map(dy => [x + dx, y + dy])));
  const made = own.map(([x, y]) => {
    // Starts as a box reaching 15 to each side of the point, then loses what lies beyond the
    // midline to each neighbour.
    let cell = box(30, 30, 0, x, y);
    for (const [ox, oy] of all) {
      const [dx, dy] = [ox - x, oy - y];
      const length = Math.hypot(dx, dy);
      // A length of zero is the point itself, which would divide zero by zero below. Beyond 30 the
      // midline is more than 15 away.
      if (!length || length > 30) continue;
      const [nx, ny] = [dx / length, dy / length];
      const [mx, my] = [x + dx / 2, y + dy / 2];
      const far = 60;
      cell = cell.cut(
        polygon([
          [mx - ny * far, my + nx * far],
          [mx + ny * far, my - nx * far],
          [mx + ny * far + nx * far, my - nx * far + ny * far],
          [mx - ny * far + nx * far, my + nx * far + ny * far],
        ]),
      );
    }
    // Shrinking too far and growing back rounds the corners. With gap and round both 1.4 it goes
    // in by 2.1 and out by 1.4, so each cell loses 0.7 and neighbours stand 1.4 apart.
    return cell.grow(-gap / 2 - round).grow(round);
  });
  return wrapped(union(made));
};
const strewn = (count, seed, distance, make) => {
  // A different seed from the one used in points, so sizes and turns don't follow the same numbers
  // as the places.
  const next = random(seed + 50);
  return wrapped(
    union(
      points(count, seed, distance).map(([x, y], i) =>
        make(i, next)
          .turn(next() * 360)
          .move(x, y),
      ),
    ),
  );
};

const waves = (count, height, width, kind) => {
  const parts = [];
  for (let i = 0; i < count; i++) {
    const y = ((i + 0.5) * SIDE) / count - SIDE / 2;
    // Both kinds repeat after 10, four times in the square, so the height at -20 equals that at
    // 20.
    const at = x =>
      kind === 'zigzag'
        ? height * (Math.abs((((x + SIDE / 2) / 10) % 1) * 4 - 2) - 1)
        : height * Math.sin((x * Math.PI) / 5);
    parts.push(
      line(
        Array.from({ length: 321 }, (_, j) => [-22 + (j * 44) / 320, y + at(-22 + (j * 44) / 320)]),
        width,
        { end: 'Butt', corner: 'Miter' },
      ),
    );
  }
  // Trimming to the side first removes the ends drawn out to 22, which would overlap the next
  // copy. The height of 60 spares what runs over the top or bottom for wrapped.
  return wrapped(union(parts).meet(box(SIDE, 60)));
};
const herringbone = () => {
  const parts = [];
  // The pair of bricks repeats by (10, -10) for i and (5, 5) for j. Two steps of i and four of j
  // make (40, 0), so the edges fit without wrapped.
  for (let i = -5; i < 6; i++)
    for (let j = -5; j < 6; j++) {
      parts.push(
        box(9.1, 4.1).move(i * 10 + j * 5 + 5, j * 5 - i * 10 + 2.5),
        box(4.1, 9.1).move(i * 10 + j * 5 + 2.5, j * 5 - i * 10 + 10),
      );
    }
  return union(parts).meet(box(SIDE, SIDE));
};
const rhombus = (width, height) =>
  polygon([
    [0, -height / 2],
    [width / 2, 0],
    [0, height / 2],
    [-width / 2, 0],
  ]);
const lens = length =>
  disc(0, 0, length * 0.7071)
    .move(-length / 2, 0)
    .meet(disc(0, 0, length * 0.7071).move(length / 2, 0));
const basket = (column, row) =>
  union([-3, 0, 3].map(at => ((column + row) % 2 ? box(9, 2.1, 0, 0, at) : box(2.1, 9, 0, at, 0))));
const truchet = (columns, seed, width) => {
  const next = random(seed);
  const cell = SIDE / columns;
  // Two quarter rings around opposite corners end at the middles of the sides, so they meet their
  // neighbours turned or not. The extra 0.01 lets cells overlap a little instead of just touching.
  const arcs = disc(-cell / 2, -cell / 2, cell / 2 + width / 2)
    .cut(disc(-cell / 2, -cell / 2, cell / 2 - width / 2))
    .add(disc(cell / 2, cell / 2, cell / 2 + width / 2).cut(disc(cell / 2, cell / 2, cell / 2 - width / 2)))
    .meet(box(cell + 0.01, cell + 0.01));
  return tiled(arcs, columns, columns, { at: () => (next() < 0.5 ? arcs : arcs.turn(90)) });
};
const cube = size => {
  const face = polygon([
    [0, 0],
    [size * 0.866, -size / 2],
    [size * 0.866, size / 2],
    [0, size],
  ]).grow(-0.45, 'Miter');
  return union([face, face.turn(120), face.turn(240)]);
};
const hexagons = (columns, rows, make) => {
  const radius = SIDE / columns / Math.sqrt(3);
  // Regular hexagons 8 wide need rows 6.93 apart, but six rows give 6.67, so they are flattened to
  // 0.96 of their height.
  return tiled(make(radius).scale(1, SIDE / rows / (1.5 * radius)), columns, rows, { shift: 0.5 });
};
const clover = size =>
  disc(0, -size, size)
    .around(4)
    .add(box(size * 1.4, size * 1.4));

export const cobbles = () => cells(18, 11, 6.5, 1.4, 1.4);

/**
 * The names are dropped: callers get a list in the order written here, so a new entry in the
 * middle moves the places of those after it.
 */
export const patterns = () =>
  Object.values({
    dots: tiled(disc(0, 0, 2.9), 5, 5),
    offsetDots: tiled(disc(0, 0, 2.8), 5, 6, { shift: 0.5 }),
    holes: sheet(tiled(disc(0, 0, 3.4), 5, 6, { shift: 0.5 })),
    hexagons: hexagons(5, 6, radius => regular(6, radius - 0.6)),
    nestedHexagons: hexagons(5, 6, radius =>
      regular(6, radius - 0.6).cut(regular(6, radius - 1.8).cut(regular(6, radius - 2.9))),
    ),
    honeycomb: sheet(hexagons(7, 8, radius => regular(6, radius - 0.6))),
    rhombi: wrapped(tiled(rhombus(6.4, 8), 5, 4).add(tiled(rhombus(6.4, 8), 5, 4).move(4, 5))),
    hollowRhombi: tiled(rhombus(6.6, 6.6).cut(rhombus(3.6, 3.6)), 5, 5),
    waves: waves(6, 1.6, 2.4),
    fineWaves: waves(8, 1.2, 1.3),
    zigzag: waves(5, 2.2, 3.2, 'zigzag'),
    fineZigzag: waves(8, 1.8, 1.4, 'zigzag'),
    arches: scales(4, arches),
    scales: scales(5, radius => disc(0, 0, radius - 0.9)),
    rimmedScales: scales(4, scale),
    herringbone: herringbone(),
    basket: tiled(undefined, 4, 4, { at: basket }),
    bricks: tiled(box(9, 4), 4, 8, { shift: 0.5 }),
    lenses: tiled(lens(10).move(5, 0).add(lens(10).turn(90).move(0, 5)), 4, 4),
    lensHoles: sheet(tiled(lens(10).move(5, 0).add(lens(10).turn(90).move(0, 5)).grow(-0.2), 4, 4)),
    starTiles: tiled(star(8, 4.6, 3.5).add(regular(4, 1.6, 0).move(5, 5)), 4, 4),
    starsAndDots: wrapped(tiled(star(4, 4.4, 1.5), 5, 5).add(tiled(disc(0, 0, 1), 5, 5).move(4, 4))),
    stars: tiled(star(5, 3.4, 1.5), 5, 5, { shift: 0.5 }),
    hearts: tiled(heartAt(6.4).move(0, 3.2), 5, 5),
    clovers: tiled(clover(1.6), 5, 5),
    cloverHoles: sheet(tiled(clover(2.1), 4, 4)),
    crosses: tiled(box(6, 2).add(box(2, 6)), 5, 5),
    triangles: tiled(
      polygon([
        [-3.2, 2.4],
        [0, -3.2],
        [3.2, 2.4],
      ]),
      5,
      6,
      { shift: 0.5 },
    ),
    leafPairs: tiled(union([leaf(5, 2.6).turn(45), leaf(5, 2.6).turn(-45)]).move(0, 2), 5, 6),
    leavesByTurns: tiled(leaf(8, 4), 4, 4, {
      // Moving by half the length of 9 comes first, so that the leaf turns about its middle and
      // not its base.
      at: (column, row) =>
        leaf(9, 4.4)
          .move(0, 4.5)
          .turn((column + row) % 2 ? 45 : -45),
    }),
    cracks: cells(26, 4, 5, 1.2, 0.3),
    cobbles: cobbles(),
    cells: sheet(cells(22, 7, 5.6, 1.5, 0.8)),
    grains: strewn(40, 3, 4.6, (_, next) => ellipse(0, 0, 1.1 + next() * 1.1, 0.9 + next() * 0.5)),
    confetti: strewn(30, 9, 5.6, i => [star(5, 2.4, 1.1), disc(0, 0, 1.3), ring(1.9, 0.9)][i % 3]),
    strewnLeaves: strewn(26, 5, 6.2, (_, next) => leaf(5.4 + next() * 1.4, 2.6).move(0, 2.8)),
    loops: truchet(6, 2, 1.6),
    broadLoops: truchet(4, 5, 3.2),
    cubes: tiled(cube(5.2), 4, 5, { shift: 0.5 }),
    rings: tiled(ring(4.4, 1).add(ring(2.4, 1)), 4, 4),
  });
