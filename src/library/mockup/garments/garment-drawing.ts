/** A garment as lines, in millimetres. x 0 is its middle, y 0 the highest point of its shoulders; y runs downwards. */
export interface GarmentDrawing {
  /** The square that is shown. */
  side: number;
  /** Where the garment's middle and top lie in that square. */
  origin: { x: number; y: number };
  /** Everything that is cloth; pieces may overlap. */
  body: string[];
  /** Edges where cloth lies on cloth. */
  seams: string[];
  /** Sewn lines. */
  stitches: string[];
  /** Cloth that lies in waves, from side to side. */
  folds: Fold[];
  /** Knitted edges. */
  ribs: string[];
  /** Inside of the garment, seen through its neck: in the shade, and never printed. */
  inside: string[];
  /** Cords, zips and handles that lie over a print. */
  cords: Cord[];
  /** Pieces of another colour. */
  panels: string[];
  measures: Partial<Record<'shoulder_width' | 'length', Measure>>;
}

export interface Fold {
  path: string;
  width: number;
  /** Millimetres; less than 0 for a valley. */
  height: number;
}
export interface Cord {
  path: string;
  width: number;
  isMetal?: true;
}
export interface Measure {
  start: readonly [x: number, y: number];
  end: readonly [x: number, y: number];
}

type Point = readonly [x: number, y: number];
const at = ([x, y]: Point) => `${x.toFixed(1)} ${y.toFixed(1)}`;

/** A path whose right half is given, from the middle's top to the middle's bottom: M…, L… and C… with their points. */
export function mirrored(half: readonly (readonly [command: string, ...points: Point[]])[]): string {
  const right = half.map(([command, ...points]) => command + points.map(at).join(' ')).join('');
  const flip = ([x, y]: Point): Point => [-x, y];
  const ends = half.map(([, ...points]) => points.at(-1)!);
  const left = [...half.keys()]
    .slice(1)
    .reverse()
    .map(index => {
      const [command, ...points] = half[index];
      const way = [...points.slice(0, -1).reverse(), ends[index - 1]];
      return command + way.map(flip).map(at).join(' ');
    })
    .join('');
  return `${right}${left}Z`;
}
/** The same line on both sides. */
const onBothSides = (points: readonly Point[], command = 'C'): string =>
  [1, -1]
    .map(side => {
      const [first, ...rest] = points.map(([x, y]): Point => [x * side, y]);
      return `M${at(first)}${command}${rest.map(at).join(' ')}`;
    })
    .join('');

export interface TopCut {
  /** Half of the chest, armpit to armpit. */
  chest: number;
  length: number;
  /** From seam to seam. */
  shoulder: number;
  sleeve: 'short' | 'long' | 'none';
  neck: 'crew' | 'v' | 'hood' | 'scoop' | 'collar';
  isBack?: boolean;
  isFitted?: boolean;
  isRibbed?: boolean;
  isRaglan?: boolean;
  pocket?: 'chest' | 'pouch';
  zip?: 'whole' | 'half';
  /** What is seen; with room around the garment unless told. */
  side?: number;
}

const MARGIN = 1.12;

const NECKS = {
  crew: { width: 86, front: 92 },
  v: { width: 82, front: 175 },
  hood: { width: 92, front: 96 },
  scoop: { width: 112, front: 150 },
  collar: { width: 80, front: 84 },
} as const;

/** Shirts, sweaters and hoodies. */
export function drawTop(cut: TopCut): GarmentDrawing {
  const { chest: w, length, sleeve, neck, isBack = false, isFitted, isRibbed, isRaglan, pocket, zip } = cut;
  const s = cut.shoulder / 2;
  const { width: n, front } = NECKS[neck];
  const drop = isBack ? 24 : front;
  const slope = 44;
  const armpit: Point = [w, 236];
  const hem = length + 8;
  const waist = isFitted ? w - 26 : w - 6;
  const isLong = sleeve === 'long';
  // Outer and inner end of the sleeve.
  const [cuffOut, cuffIn]: [Point, Point] = isLong
    ? [
        [w + 178, 610],
        [w + 84, 634],
      ]
    : [
        [w + 138, 216],
        [w + 52, 336],
      ];

  const neckLine: readonly (readonly [string, ...Point[]])[] =
    neck === 'v' && !isBack
      ? [
          ['M', [0, drop]],
          ['C', [n * 0.35, drop * 0.66], [n * 0.8, drop * 0.28], [n, 0]],
        ]
      : [
          ['M', [0, drop]],
          ['C', [n * 0.62, drop], [n * 0.96, drop * 0.62], [n, 0]],
        ];
  const arm: readonly (readonly [string, ...Point[]])[] =
    sleeve === 'none'
      ? [
          ['L', [s - 38, slope - 12]],
          ['C', [s - 44, 120], [w - 50, 210], armpit],
        ]
      : [
          ['C', [n + (s - n) * 0.4, slope * 0.36], [s - 30, slope * 0.72], [s, slope]],
          isLong ? ['C', [s + 80, 110], [w + 120, 330], cuffOut] : ['C', [s + 40, 66], [w + 84, 140], cuffOut],
          ['L', cuffIn],
          isLong ? ['C', [w + 48, 480], [w + 16, 330], armpit] : ['C', [w + 30, 300], [w + 8, 268], armpit],
        ];
  const bottom: readonly (readonly [string, ...Point[]])[] = [
    ['C', [w - 4, 340], [waist, length * 0.55], [waist + (isFitted ? 8 : 0), length * 0.72]],
    ['C', [w - 3, length * 0.86], [w - 4, length * 0.94], [w - 5, length - 6]],
    ['C', [w * 0.6, hem + 2], [w * 0.3, hem + 5], [0, hem + 5]],
  ];
  const isHooded = neck === 'hood';
  const opening = mirrored([...neckLine, ['C', [n * 0.7, 14], [n * 0.3, 20], [0, 20]]]);
  const hood = isBack
    ? mirrored([
        ['M', [0, -96]],
        ['C', [70, -98], [132, -60], [138, 20]],
        ['C', [140, 90], [80, 150], [0, 168]],
      ])
    : mirrored([
        ['M', [0, -128]],
        ['C', [86, -130], [142, -88], [146, -6]],
        ['C', [148, 56], [84, 96], [0, 128]],
      ]);

  const armhole = isRaglan
    ? onBothSides([[n, 4], [n + 40, 90], [w - 60, 190], armpit])
    : onBothSides([[s, slope], [s - 26, 110], [s - 22, 190], armpit]);
  const cuffs = [cuffOut, cuffIn];
  const inwards = (depth: number) =>
    cuffs.map(([x, y]): Point => (isLong ? [x - depth * 0.16, y - depth] : [x - depth * 0.78, y - depth * 0.55]));
  const cuffDepth = isRibbed ? 62 : 22;
  const cuffLine = onBothSides(inwards(cuffDepth), 'L');
  const hemDepth = isRibbed ? 62 : 22;
  const hemLine = onBothSides([
    [0, hem - hemDepth + 5],
    [w * 0.3, hem - hemDepth + 5],
    [w * 0.6, hem - hemDepth + 2],
    [w - 5, length - 6 - hemDepth],
  ]);
  const collar = onBothSides(
    neckLine.flatMap(([, ...points]) =>
      points.map(([x, y]): Point => [x * 1.2 + (x ? 2 : 0), y + (y > drop * 0.5 ? 22 : 6)]),
    ),
  );
  const cuffPatch = mirroredPatch([cuffOut, cuffIn, ...inwards(cuffDepth).reverse()]);
  const hemPatch = mirrored([
    ['M', [0, hem - hemDepth + 5]],
    ['C', [w * 0.3, hem - hemDepth + 5], [w * 0.6, hem - hemDepth + 2], [w - 5, length - 6 - hemDepth]],
    ['L', [w - 5, length]],
    ['C', [w * 0.6, hem + 4], [w * 0.3, hem + 8], [0, hem + 8]],
  ]);
  const pouch = mirrored([
    ['M', [0, length - 290]],
    ['L', [w * 0.42, length - 290]],
    ['C', [w * 0.5, length - 230], [w * 0.62, length - 180], [w * 0.68, length - 130]],
    ['L', [w * 0.68, length - hemDepth]],
    ['L', [0, length - hemDepth + 4]],
  ]);
  const chestPocket = `M${w * 0.24} 210H${w * 0.24 + 100}V315L${w * 0.24 + 50} 332L${w * 0.24} 315Z`;

  const hasSleeves = sleeve !== 'none';
  const side = cut.side ?? Math.round(Math.max(2 * cuffOut[0], length + (isHooded ? 130 : 0)) * MARGIN);
  return {
    side,
    origin: { x: side / 2, y: (side - length) / 2 + (isHooded ? 56 : -8) },
    body: [mirrored([...neckLine, ...arm, ...bottom]), opening, ...(isHooded ? [hood] : [])],
    seams: [
      ...(hasSleeves ? [armhole] : []),
      ...(isRibbed ? [cuffLine, hemLine] : []),
      ...(pocket === 'pouch' && !isBack ? [pouch] : []),
      ...(pocket === 'chest' && !isBack ? [chestPocket] : []),
      ...(neck === 'hood' && isBack ? [hood] : []),
      ...(neck === 'hood' ? [] : [collar]),
    ],
    stitches: isRibbed ? [] : [...(hasSleeves ? [cuffLine] : []), hemLine],
    folds: foldsOf({ w, s, length, isLong, hasSleeves, isBack }),
    ribs: isRibbed ? [...(hasSleeves ? [cuffPatch] : []), hemPatch] : [],
    inside: isBack ? [] : isHooded ? [hoodOpening()] : [opening],
    cords: [
      ...(neck === 'hood' && !isBack
        ? [{ path: 'M-34 112C-40 170-36 230-42 292M34 112C42 176 36 216 40 268', width: 6 }]
        : []),
      ...(zip && !isBack
        ? [{ path: `M0 ${drop + 4}V${zip === 'half' ? drop + 170 : hem}`, width: 9, isMetal: true as const }]
        : []),
    ],
    panels: isRaglan && hasSleeves ? [raglanPanels(n, armpit, cuffOut, cuffIn, s, slope)] : [],
    measures: {
      shoulder_width: { start: [-s, slope], end: [s, slope] },
      length: { start: [n, 0], end: [n, length] },
    },
  };
}

const mirroredPatch = (points: readonly Point[]): string =>
  [1, -1].map(side => `M${points.map(([x, y]) => at([x * side, y])).join('L')}Z`).join('');

const hoodOpening = () =>
  mirrored([
    ['M', [0, -92]],
    ['C', [56, -94], [92, -62], [94, -8]],
    ['C', [94, 44], [52, 78], [0, 104]],
  ]);

function raglanPanels(n: number, armpit: Point, cuffOut: Point, cuffIn: Point, s: number, slope: number): string {
  return [1, -1]
    .map(side => {
      const p = (x: number, y: number) => at([x * side, y]);
      return (
        `M${p(n, 0)}C${p(n + 40, 14)} ${p(s - 30, slope * 0.7)} ${p(s, slope)}L${p(s + 20, slope - 40)}` +
        `L${p(cuffOut[0] + 90, 90)}L${p(cuffOut[0] + 60, cuffOut[1] + 60)}L${p(cuffIn[0] + 6, cuffIn[1] + 20)}L${p(...armpit)}` +
        `C${p(armpit[0] - 60, 190)} ${p(n + 40, 90)} ${p(n, 4)}Z`
      );
    })
    .join('');
}

/** Where cloth hangs from: armpits and shoulders; and where it falls loosely: the hem. */
function foldsOf(top: {
  w: number;
  s: number;
  length: number;
  isLong: boolean;
  hasSleeves: boolean;
  isBack: boolean;
}): Fold[] {
  const { w, s, length, isLong, hasSleeves, isBack } = top;
  const turned = isBack ? -1 : 1;
  const fold = (path: string, width: number, height: number): Fold => ({ path, width, height });
  const both = (points: readonly Point[], width: number, height: number) => fold(onBothSides(points), width, height);
  return [
    both(
      [
        [w - 14, 250],
        [w * 0.72, 300],
        [w * 0.52, 330],
        [w * 0.36, 400],
      ],
      26,
      5,
    ),
    both(
      [
        [w - 16, 272],
        [w * 0.8, 350],
        [w * 0.7, 430],
        [w * 0.62, 520],
      ],
      30,
      -5,
    ),
    both(
      [
        [w - 20, 300],
        [w * 0.86, 420],
        [w * 0.84, 540],
        [w * 0.8, 650],
      ],
      34,
      4.6,
    ),
    fold(
      `M${turned * w * 0.1} ${length * 0.52}C${turned * w * 0.2} ${length * 0.66} ${turned * w * 0.08} ${length * 0.8} ${turned * w * 0.16} ${length}`,
      46,
      4,
    ),
    fold(
      `M${-turned * w * 0.42} ${length * 0.62}C${-turned * w * 0.5} ${length * 0.74} ${-turned * w * 0.38} ${length * 0.86} ${-turned * w * 0.46} ${length}`,
      42,
      -4.4,
    ),
    fold(
      `M${turned * w * 0.6} ${length * 0.7}C${turned * w * 0.54} ${length * 0.8} ${turned * w * 0.62} ${length * 0.9} ${turned * w * 0.56} ${length}`,
      36,
      4,
    ),
    fold(`M${-turned * s * 0.7} 70C${-turned * s * 0.5} 130 ${-turned * s * 0.2} 170 ${turned * s * 0.2} 176`, 40, 2.6),
    ...(hasSleeves
      ? isLong
        ? [
            both(
              [
                [s + 6, 90],
                [s + 60, 190],
                [w + 50, 330],
                [w + 100, 560],
              ],
              34,
              6,
            ),
            both(
              [
                [w + 6, 260],
                [w + 60, 300],
                [w + 90, 330],
                [w + 124, 340],
              ],
              22,
              -6,
            ),
            both(
              [
                [w + 30, 410],
                [w + 70, 420],
                [w + 110, 440],
                [w + 146, 470],
              ],
              22,
              6,
            ),
            both(
              [
                [w + 56, 520],
                [w + 90, 520],
                [w + 124, 530],
                [w + 160, 550],
              ],
              20,
              -5,
            ),
          ]
        : [
            both(
              [
                [s + 4, 70],
                [s + 40, 120],
                [w + 40, 190],
                [w + 84, 270],
              ],
              34,
              5,
            ),
            both(
              [
                [w, 240],
                [w + 16, 240],
                [w + 50, 220],
                [w + 90, 190],
              ],
              22,
              -4.6,
            ),
          ]
      : []),
  ];
}

export interface BagCut {
  width: number;
  height: number;
  handle: 'short' | 'long' | 'cord' | 'none';
  /** Rounds the lower corners. */
  radius?: number;
  flap?: boolean;
}

/** Bags lie flat too. */
export function drawBag({ width, height, handle, radius = 10, flap }: BagCut): GarmentDrawing {
  const w = width / 2;
  const reach = { short: 150, long: 330, cord: 0, none: 0 }[handle];
  const side = Math.max(width * 1.5, (height + reach) * 1.28);
  const body = mirrored([
    ['M', [0, 0]],
    ['L', [w - 3, 0]],
    ['C', [w + 2, height * 0.3], [w - 2, height * 0.7], [w, height - radius]],
    ['C', [w, height - radius * 0.4], [w - radius * 0.4, height], [w - radius, height]],
    ['L', [0, height + 3]],
  ]);
  const grip = w * 0.48;
  const handlePath = `M${-grip} 26V-6C${-grip} ${-reach * 0.9} ${-grip * 0.72} ${-reach} 0 ${-reach}C${grip * 0.72} ${-reach} ${grip} ${-reach * 0.9} ${grip} -6V26`;
  const patch = (x: number) => `M${x - 15} 8H${x + 15}V44H${x - 15}Z`;
  const isHandled = reach > 0;
  const slack = Math.min(1, height / 400);
  const fold = (path: string, breadth: number, depth: number): Fold => ({
    path,
    width: breadth * slack,
    height: depth * slack,
  });
  return {
    side,
    origin: { x: side / 2, y: (side - height - reach) / 2 + reach },
    body: [body],
    seams: [
      ...(isHandled ? [patch(-grip), patch(grip)] : []),
      ...(flap
        ? [`M${-w} 4V${height * 0.5}C${-w * 0.6} ${height * 0.58} ${w * 0.6} ${height * 0.58} ${w} ${height * 0.5}V4`]
        : []),
    ],
    stitches: [`M${-w} 30H${w}`, ...(handle === 'none' ? [`M${-w + 8} 4V${height - 12}H${w - 8}V4`] : [])],
    folds: [
      fold(
        `M${-w * 0.8} ${height * 0.2}C${-w * 0.5} ${height * 0.42} ${-w * 0.66} ${height * 0.7} ${-w * 0.4} ${height}`,
        46,
        5,
      ),
      fold(
        `M${w * 0.5} 30C${w * 0.42} ${height * 0.3} ${w * 0.66} ${height * 0.6} ${w * 0.5} ${height * 0.94}`,
        54,
        -5,
      ),
      fold(
        `M${w * 0.06} ${height * 0.1}C${-w * 0.1} ${height * 0.4} ${w * 0.2} ${height * 0.7} ${w * 0.02} ${height}`,
        60,
        4,
      ),
      fold(
        `M${-w} ${height * 0.86}C${-w * 0.4} ${height * 0.78} ${w * 0.3} ${height * 0.94} ${w} ${height * 0.84}`,
        40,
        4,
      ),
    ],
    ribs: [],
    inside: [],
    cords: [
      ...(isHandled ? [{ path: handlePath, width: 27 }] : []),
      ...(handle === 'cord'
        ? [
            {
              path: `M${-w + 4} 22C${-w - 30} ${height * 0.4} ${-w - 20} ${height * 0.8} ${-w + 8} ${height - 10}M${w - 4} 22C${w + 30} ${height * 0.4} ${w + 20} ${height * 0.8} ${w - 8} ${height - 10}M${-w + 4} 22H${w - 4}`,
              width: 9,
            },
          ]
        : []),
      ...(handle === 'none' && !flap ? [{ path: `M${-w + 6} 14H${w - 6}`, width: 9, isMetal: true as const }] : []),
    ],
    panels: [],
    measures: {},
  };
}
