// Parts for machines and boxes, in their true size.
import { box, disc, ellipse, line, path, polar, polygon, regular, stroke, union } from './region.mjs';

const TURN = Math.PI / 180;
/** Clearance holes for metric screws. */
const M = { 3: 3.4, 4: 4.5, 5: 5.5, 6: 6.6, 8: 9 };
/**
 * The size must be a key of the table above; another one, such as 7, gives a radius of NaN.
 */
const hole = (size, x = 0, y = 0) => disc(x, y, M[size] / 2);
const fourHoles = (size, width, height = width) =>
  union([-1, 1].flatMap(x => [-1, 1].map(y => hole(size, (x * width) / 2, (y * height) / 2))));
/**
 * The line is shorter by one width because its rounded ends add half a width each: a slot of 30 by
 * 4.5 runs between centres 25.5 apart.
 */
const slot = (length, width, x = 0, y = 0) =>
  line(
    [
      [x - (length - width) / 2, y],
      [x + (length - width) / 2, y],
    ],
    width,
  );

/** Involute teeth, 20 degrees: wheels of the same module run together. */
const gear = (teeth, module, bore, spokes = 0) => {
  // The radius at which two wheels touch, so their axles stand the sum of both apart: 20 teeth of
  // module 1.5 give 15.
  const pitch = (teeth * module) / 2;
  // For that wheel base is about 14.1, outer 16.5 and foot 13.1.
  const [base, outer, foot] = [pitch * Math.cos(20 * TURN), pitch + module, pitch - 1.25 * module];
  const involute = angle => Math.tan(angle) - angle;
  // Half the tooth's angle at the base circle, in degrees: a quarter of the 360 / teeth pitch,
  // plus what the flank gives up between base and pitch circle, less 0.25 for play. With 20 teeth
  // that is 4.5 + 0.85 - 0.25, about 5.1.
  const half = 90 / teeth + involute(20 * TURN) / TURN - 0.25;
  const flank = Array.from({ length: 9 }, (_, i) => {
    // Below the base circle there is no involute, so the flank starts at the larger of base and
    // foot; foot is the larger from 42 teeth on, as in the wheel with 48.
    const radius = Math.max(base, foot) + ((outer - Math.max(base, foot)) * i) / 8;
    // Rounding could lift the quotient just above 1, where acos gives NaN.
    return [radius, half - involute(Math.acos(Math.min(1, base / radius))) / TURN];
  });
  // Since reverse changes flank itself, the outward copy has to be spread before it. The points at
  // 0.99 of foot and at the centre lie inside the disc, so that tooth and wheel overlap.
  const tooth = polygon([
    [0, 0],
    polar(foot * 0.99, half * 1.2),
    ...flank.map(([radius, at]) => polar(radius, at)),
    ...flank.reverse().map(([radius, at]) => polar(radius, -at)),
    polar(foot * 0.99, -half * 1.2),
  ]);
  let wheel = disc(0, 0, foot)
    .add(tooth.around(teeth))
    .soften(0.05, module * 0.3)
    .cut(disc(0, 0, bore / 2));
  if (spokes) {
    const [inner, rim] = [bore / 2 + 4, foot - 4];
    const gaps = disc(0, 0, rim).cut(disc(0, 0, inner), box(4, 2 * rim, 0, 0, -rim).around(spokes));
    // Shrinking and growing again removes gaps narrower than 2 and gives the others back their
    // size.
    wheel = wheel.cut(gaps.grow(-1).grow(1));
  }
  return wheel;
};
/**
 * The two points of a tooth are half a degree apart, which makes the steep face; the slope then
 * climbs over the rest, 22 degrees with 16 teeth.
 */
const ratchet = (teeth, outer, depth, bore) =>
  polygon(
    Array.from({ length: teeth }, (_, i) => [
      polar(outer, (i * 360) / teeth),
      polar(outer - depth, (i * 360) / teeth + 0.5),
    ]).flat(),
  ).cut(disc(0, 0, bore / 2));
const washer = (size, outer) => disc(0, 0, outer / 2).cut(hole(size));
/** Sides with fingers that fit into each other; `out` says for top, right, bottom and left whether they stand out. */
const fingered = (width, height, thickness, finger, out) => {
  let plate = box(width, height);
  const side = (length, place, turn, isOut) => {
    // Always odd, so a side begins and ends alike: 60 with fingers of 8 gives 7 of about 8.57, and
    // 40 gives 5 of 8.
    const count = Math.floor(length / finger / 2) * 2 + 1;
    const step = length / count;
    // The boxes returned are what is cut away. They lie centred on the edge and are twice the
    // thickness high, so half hangs outside and the notch is one thickness deep. A side that
    // stands out keeps its even fingers, the other kind its odd ones, so the two interlock.
    return union(
      Array.from({ length: count }, (_, i) =>
        (i % 2 === 0) === isOut
          ? undefined
          : box(step, thickness * 2, 0, (i - (count - 1) / 2) * step, -place).turn(turn),
      ).filter(Boolean),
    );
  };
  const [top, right, bottom, left] = out;
  plate = plate.cut(
    side(width, height / 2, 0, top),
    side(height, width / 2, 90, right),
    side(width, height / 2, 180, bottom),
    side(height, width / 2, 270, left),
  );
  return plate;
};
/**
 * Marks hang down from y 0, with lengths called for each index. The ruler lifts them 0.01 past its
 * edge so that they open there.
 */
const scaleMarks = (count, step, lengths) =>
  union(Array.from({ length: count }, (_, i) => box(0.3, lengths(i), 0, i * step, lengths(i) / 2)));
/** Cuts that let a sheet bend. */
const living = (width, height, cut, gap, step) => {
  const parts = [];
  // Odd columns start half a period higher, so the bridges of one lie beside the cuts of the next:
  // with cuts of 16 and gaps of 3 that is 9.5.
  for (let column = 0, x = -width / 2 + step; x < width / 2 - step / 2; x += step, column++)
    for (let y = -height / 2 - (column % 2 ? (cut + gap) / 2 : 0); y < height / 2; y += cut + gap)
      parts.push(box(0.4, cut, 0, x, y + cut / 2));
  // Trims the overshoot but leaves 1 beyond the top and bottom edges, so the cuts there run out of
  // the sheet.
  return union(parts).meet(box(width, height + 2));
};

/**
 * The catalogue is matched to these by position, so the order has to be kept. The true size lasts
 * only for entries marked isOriginSize; others are fitted to a width of 40. The fine wheel has
 * module 1 and does not run with the others, which have 1.5.
 */
export const parts = () =>
  Object.values({
    washerM3: washer(3, 9),
    washerM4: washer(4, 12),
    washerM5: washer(5, 15),
    washerM6: washer(6, 18),
    washerM8: washer(8, 24),
    gear12: gear(12, 1.5, 5),
    gear16: gear(16, 1.5, 5),
    gear20: gear(20, 1.5, 5),
    gear24: gear(24, 1.5, 6),
    gear32: gear(32, 1.5, 6, 5),
    gear40: gear(40, 1.5, 8, 6),
    fineGear48: gear(48, 1, 6, 6),
    ratchet: ratchet(16, 20, 4, 6),
    pawl: path('M-4-3C2-8 12-9 22-4L20 2C12-2 6 0 3 4A5 5 0 0 1-4-3Z').cut(hole(4)),
    straightPlate: box(60, 14, 6.9).cut(hole(4, -23), hole(4, -8), hole(4, 8), hole(4, 23)),
    slottedPlate: box(80, 14, 6.9).cut(slot(30, M[4], -17), slot(30, M[4], 17)),
    anglePlate: polygon([
      [0, 0],
      [50, 0],
      [50, 14],
      [14, 14],
      [14, 50],
      [0, 50],
    ])
      .soften(2, 4)
      .cut(hole(4, 7, 7), hole(4, 25, 7), hole(4, 43, 7), hole(4, 7, 25), hole(4, 7, 43)),
    teePlate: box(60, 14)
      .add(box(14, 44, 0, 0, 15))
      .soften(2, 4)
      .cut(hole(4, -23), hole(4), hole(4, 23), hole(4, 0, 15), hole(4, 0, 30)),
    cornerPlate: polygon([
      [0, 0],
      [50, 0],
      [0, 50],
    ])
      .soften(2, 0.01)
      .cut(hole(4, 8, 8), hole(4, 32, 8), hole(4, 8, 32), disc(17, 17, 5)),
    crossPlate: box(60, 14)
      .add(box(14, 60))
      .soften(2, 4)
      .cut(hole(4), hole(4, -23), hole(4, 23), hole(4, 0, -23), hole(4, 0, 23)),
    squareFlange: box(40, 40, 4).cut(disc(0, 0, 8), fourHoles(4, 28)),
    roundFlange: disc(0, 0, 25).cut(disc(0, 0, 8), hole(4, 0, -17).around(4, 45)),
    largeRoundFlange: disc(0, 0, 30).cut(disc(0, 0, 11), hole(5, 0, -21).around(6)),
    motorPlate: box(42.3, 42.3, 4).cut(disc(0, 0, 11.1), fourHoles(3, 31)),
    bearingPlate: box(60, 30, 6).cut(disc(0, 0, 11), hole(5, -23), hole(5, 23)),
    earedFlange: disc(0, 0, 17)
      .add(box(56, 12, 5.9))
      .soften(0.01, 3)
      .cut(disc(0, 0, 11), hole(4, -22), hole(4, 22)),
    lever: disc(-22, 0, 10)
      .add(
        disc(22, 0, 6),
        polygon([
          [-22, -9.8],
          [22, -5.8],
          [22, 5.8],
          [-22, 9.8],
        ]),
      )
      .cut(hole(8, -22), hole(4, 22)),
    forkedLever: disc(0, 0, 9)
      .add(
        disc(34, -16, 6),
        disc(34, 16, 6),
        line(
          [
            [0, 0],
            [34, -16],
          ],
          10,
        ),
        line(
          [
            [0, 0],
            [34, 16],
          ],
          10,
        ),
      )
      .soften(0.01, 4)
      .cut(hole(6), hole(4, 34, -16), hole(4, 34, 16)),
    eccentric: disc(0, 0, 16).cut(disc(-7, 0, M[5] / 2), hole(3, 6, -6), hole(3, 6, 6)),
    genevaWheel: disc(0, 0, 26).cut(
      line(
        [
          [12, 0],
          [40, 0],
        ],
        5,
      ).around(6),
      disc(0, -37, 15).around(6, 30),
      disc(0, 0, 3.3),
    ),
    genevaDriver: disc(0, 0, 14.6)
      .cut(disc(30, 0, 26.6))
      .add(
        line(
          [
            [0, 0],
            [15, 0],
          ],
          9,
        ),
        disc(15, 0, 6),
      )
      .cut(disc(0, 0, 3.3), hole(4, 15)),
    spanner: disc(0, 0, 14)
      .add(
        line(
          [
            [0, 0],
            [70, 0],
          ],
          12,
        ),
        disc(70, 0, 8),
      )
      .cut(regular(6, 7.6, 0).move(-3, 0), box(20, 13.1, 0, -13, 0), hole(5, 70)),
    ruler: box(110, 25, 2).cut(
      scaleMarks(101, 1, i => (i % 10 ? (i % 5 ? 3 : 5) : 7)).move(-50, -12.5 - 0.01),
      hole(5, 48, 6),
    ),
    setSquare: polygon([
      [0, 0],
      [80, 80],
      [0, 80],
    ])
      .soften(1, 0.01)
      .cut(
        polygon([
          [16, 40],
          [40, 64],
          [16, 64],
        ]).soften(1, 0.01),
      ),
    protractor: disc(0, 0, 45)
      .meet(box(92, 50, 0, 0, -20))
      .cut(
        disc(0, 0, 24).meet(box(60, 30, 0, 0, -17)),
        union(
          Array.from({ length: 37 }, (_, i) =>
            line([polar(45.1, -180 + i * 5), polar(i % 2 ? 41 : 38, -180 + i * 5)], 0.3, { end: 'Butt' }),
          ),
        ),
      ),
    // For boxes of 3 mm wood.
    boxFront: fingered(60, 40, 3, 8, [true, true, true, true]),
    boxSide: fingered(60, 40, 3, 8, [false, true, false, true]),
    boxBottom: fingered(60, 60, 3, 8, [false, false, false, false]),
    hingedSheet: box(80, 40, 2).cut(living(44, 40, 16, 3, 2)),
    bendingSheet: box(60, 60, 2).cut(living(60, 60, 12, 3, 2.4).meet(box(54, 70))),
    phoneStandSide: path('M0 0H70V-8L62-10L30-62L22-58L42-16L8-12L6-20L0-20Z')
      .soften(1, 2)
      .cut(box(3.1, 10, 0, 20, -2), box(3.1, 10, 0, 50, -2)),
    phoneStandBar: box(70, 20, 1).cut(box(3.1, 13, 0, -25, -4), box(3.1, 13, 0, 25, -4)),
    hook: stroke('M0-26V-4A13 13 0 1 0 26-4', 8)
      .add(box(20, 16, 3, 0, -30))
      .cut(hole(4, -5, -30), hole(4, 5, -30)),
    knob: disc(0, 0, 20)
      .cut(disc(0, -24, 7).around(8))
      .soften(1, 1)
      .cut(regular(6, 5.9, 0)),
    pipeClip: disc(0, 0, 9)
      .cut(
        disc(0, 0, 5),
        polygon([
          [0, 0],
          [12, -4],
          [12, 4],
        ]),
      )
      .add(box(14, 18, 2, -13, 0))
      .cut(hole(4, -14)),
    pictureHanger: ellipse(0, 0, 16, 22).cut(
      disc(0, 6, 4.5),
      line(
        [
          [0, 6],
          [0, -7],
        ],
        4.4,
      ),
      hole(3, -9, 0),
      hole(3, 9, 0),
    ),
  });
