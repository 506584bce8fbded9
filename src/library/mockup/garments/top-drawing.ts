/*
 * Turns the cut of a shirt, sweater or hoodie into the paths, folds and measures of a
 * GarmentDrawing. The cut is first resolved into a Frame of fixed places, and small builders then
 * draw outline, seams, ribs, panels, cords and folds from that one frame, so they agree on neck,
 * armpit, cuff and hem. Numbers are millimetres: x is 0 in the garment's middle, y is 0 where neck
 * and shoulder meet and grows downwards. Symmetrical shapes are given for the right half and
 * completed by the helpers from garment-drawing.
 */
import {
  at,
  mirrored,
  mirroredPatch,
  onBothSides,
  type Cord,
  type Fold,
  type GarmentDrawing,
  type Line,
  type Point,
} from './garment-drawing';

export interface TopCut {
  /** Half of the chest, armpit to armpit. */
  chest: number;
  /**
   * From the point where neck and shoulder meet straight down, as the length measure in drawTop
   * runs.
   */
  length: number;
  /** From seam to seam. */
  shoulder: number;
  sleeve: 'short' | 'long' | 'none';
  neck: 'crew' | 'v' | 'hood' | 'scoop' | 'collar';
  /**
   * Flattens the neckline, mirrors the loose folds and leaves out pockets, cords and the inside.
   */
  isBack?: boolean;
  isFitted?: boolean;
  /**
   * Edges become 62 deep instead of 22, and their lines count as seams, not as stitches.
   */
  isRibbed?: boolean;
  /**
   * Has no effect without sleeves.
   */
  isRaglan?: boolean;
  pocket?: 'chest' | 'pouch';
  zip?: 'whole' | 'half';
  /** What is seen; with room around the garment unless told. */
  side?: number;
}

const MARGIN = 1.12;
/** How far the shoulders fall from neck to sleeve. */
const SLOPE = 44;

/**
 * Width is half of the opening, from the middle to the shoulder; front is the depth there. Backs
 * ignore front and are cut 24 deep.
 */
const NECKS = {
  crew: { width: 86, front: 92 },
  v: { width: 82, front: 175 },
  hood: { width: 92, front: 96 },
  scoop: { width: 112, front: 150 },
  collar: { width: 80, front: 84 },
} as const;

/**
 * Shares the neck's coordinates, so negative y lies above the shoulders. Each half starts and ends
 * at x 0, where it meets its mirror image. The height makes room in the picture for the front,
 * which reaches up to -128.
 */
const HOOD = {
  back: mirrored([
    ['M', [0, -96]],
    ['C', [70, -98], [132, -60], [138, 20]],
    ['C', [140, 90], [80, 150], [0, 168]],
  ]),
  front: mirrored([
    ['M', [0, -128]],
    ['C', [86, -130], [142, -88], [146, -6]],
    ['C', [148, 56], [84, 96], [0, 128]],
  ]),
  opening: mirrored([
    ['M', [0, -92]],
    ['C', [56, -94], [92, -62], [94, -8]],
    ['C', [94, 44], [52, 78], [0, 104]],
  ]),
  height: 130,
};

/** The places that the lines of a top run through, on its right half. */
interface Frame {
  /**
   * From the middle to the armpit, so half of the garment's width.
   */
  chest: number;
  length: number;
  /** Where the sleeve begins. */
  shoulder: number;
  /** Half of its width, and how deep it is cut. */
  neck: number;
  /**
   * The y of the neckline in the middle.
   */
  drop: number;
  waist: number;
  /**
   * Lies 8 below length, because the bottom edge sags towards the middle.
   */
  hem: number;
  armpit: Point;
  /** Outer and inner end of the sleeve. */
  cuff: readonly [outer: Point, inner: Point];
  /**
   * False for a top without sleeves too, so hasSleeves has to be asked first.
   */
  isLong: boolean;
  hasSleeves: boolean;
  /** Of the edges at sleeves and hem. */
  edge: number;
}

/**
 * Sleeve ends keep their distance from the chest in every size: with a chest of 280 a long
 * sleeve's outer end is at 458, 610. Without sleeves the short ends are filled in, and drawTop
 * still reads them for the picture's width.
 */
function frameOf({ chest, length, shoulder, sleeve, neck, isBack, isFitted, isRibbed }: TopCut): Frame {
  const isLong = sleeve === 'long';
  const long = [[chest + 178, 610] as Point, [chest + 84, 634] as Point] as const;
  const short = [[chest + 138, 216] as Point, [chest + 52, 336] as Point] as const;
  return {
    chest,
    length,
    shoulder: shoulder / 2,
    neck: NECKS[neck].width,
    drop: isBack ? 24 : NECKS[neck].front,
    waist: isFitted ? chest - 26 : chest - 6,
    hem: length + 8,
    armpit: [chest, 236],
    cuff: isLong ? long : short,
    isLong,
    hasSleeves: sleeve !== 'none',
    edge: isRibbed ? 62 : 22,
  };
}

// ---- the outline, from the neck's middle to the hem's

function neckLine({ neck, drop }: Frame, isPointed: boolean): Line {
  // The round curve leaves the middle level, as its first control point is at the same y, so both
  // halves join smoothly. The pointed one leaves at a slant and meets its mirror image in a tip.
  const curve: Line[number] = isPointed
    ? ['C', [neck * 0.35, drop * 0.66], [neck * 0.8, drop * 0.28], [neck, 0]]
    : ['C', [neck * 0.62, drop], [neck * 0.96, drop * 0.62], [neck, 0]];
  return [['M', [0, drop]], curve];
}

/**
 * Goes on from the neckline's end at [neck, 0] and stops at the armpit. It has no M of its own,
 * because a new start would break the outline apart.
 */
function armLine({ chest, shoulder, neck, armpit, cuff: [outer, inner], isLong, hasSleeves }: Frame): Line {
  if (!hasSleeves)
    return [
      ['L', [shoulder - 38, SLOPE - 12]],
      ['C', [shoulder - 44, 120], [chest - 50, 210], armpit],
    ];
  // Ends at [shoulder, SLOPE], where the armhole seam and the shoulder measure begin as well.
  const overShoulder: Line[number] = [
    'C',
    [neck + (shoulder - neck) * 0.4, SLOPE * 0.36],
    [shoulder - 30, SLOPE * 0.72],
    [shoulder, SLOPE],
  ];
  if (isLong)
    return [
      overShoulder,
      ['C', [shoulder + 80, 110], [chest + 120, 330], outer],
      ['L', inner],
      ['C', [chest + 48, 480], [chest + 16, 330], armpit],
    ];
  return [
    overShoulder,
    ['C', [shoulder + 40, 66], [chest + 84, 140], outer],
    ['L', inner],
    ['C', [chest + 30, 300], [chest + 8, 268], armpit],
  ];
}

/**
 * From the armpit to the hem's middle, again without an M. With a length of 740 the corner lies at
 * 734 and the middle at 753.
 */
const sideLine = ({ chest, length, waist, hem }: Frame, isFitted = false): Line => [
  ['C', [chest - 4, 340], [waist, length * 0.55], [waist + (isFitted ? 8 : 0), length * 0.72]],
  ['C', [chest - 3, length * 0.86], [chest - 4, length * 0.94], [chest - 5, length - 6]],
  ['C', [chest * 0.6, hem + 2], [chest * 0.3, hem + 5], [0, hem + 5]],
];

// ---- what lies on it

const armholes = ({ chest, shoulder, neck, armpit }: Frame, isRaglan = false): string =>
  isRaglan
    ? onBothSides([[neck, 4], [neck + 40, 90], [chest - 60, 190], armpit])
    : onBothSides([[shoulder, SLOPE], [shoulder - 26, 110], [shoulder - 22, 190], armpit]);

/** The sleeve's end, moved up to where its edge begins. */
const cuffEnds = ({ cuff, isLong, edge }: Frame): Point[] =>
  cuff.map(([x, y]): Point => (isLong ? [x - edge * 0.16, y - edge] : [x - edge * 0.78, y - edge * 0.55]));

/**
 * The bottom curve of sideLine, run from the middle outwards and lifted by the edge. Change both
 * together. With a length of 740 and an edge of 62 the middle lies at 748 - 62 + 5 = 691.
 */
const hemLine = ({ chest, length, hem, edge }: Frame): Point[] => [
  [0, hem - edge + 5],
  [chest * 0.3, hem - edge + 5],
  [chest * 0.6, hem - edge + 2],
  [chest - 5, length - 6 - edge],
];

/**
 * The area between hemLine and a curve a little below the outline, so the ribs reach past the
 * cloth's lower edge.
 */
const hemPatch = (frame: Frame): string => {
  const { chest, length, hem } = frame;
  const [middle, ...curve] = hemLine(frame);
  return mirrored([
    ['M', middle],
    ['C', ...curve],
    ['L', [chest - 5, length]],
    ['C', [chest * 0.6, hem + 4], [chest * 0.3, hem + 8], [0, hem + 8]],
  ]);
};

/**
 * Moves the neckline's points, control points included, outwards and down. An x of 0 stays, or the
 * halves would part in the middle. For a front crew neck [0, 92] becomes [0, 114] and [86, 0]
 * becomes about [105, 6].
 */
const collarLine = (neckline: Line, { drop }: Frame): string =>
  onBothSides(
    neckline.flatMap(([, ...points]) =>
      points.map(([x, y]): Point => [x * 1.2 + (x ? 2 : 0), y + (y > drop * 0.5 ? 22 : 6)]),
    ),
  );

/**
 * Its bottom stays just above hemLine: 682 against 691 in the middle, with a length of 740 and an
 * edge of 62.
 */
const pouch = ({ chest, length, edge }: Frame): string =>
  mirrored([
    ['M', [0, length - 290]],
    ['L', [chest * 0.42, length - 290]],
    ['C', [chest * 0.5, length - 230], [chest * 0.62, length - 180], [chest * 0.68, length - 130]],
    ['L', [chest * 0.68, length - edge]],
    ['L', [0, length - edge + 4]],
  ]);

/**
 * Lies on the picture's right half alone, so it isn't mirrored. Its size is fixed at 100 wide;
 * just its place follows the chest.
 */
function chestPocket({ chest }: Frame): string {
  const left = chest * 0.24;
  return `M${left} 210H${left + 100}V315L${left + 50} 332L${left} 315Z`;
}

/**
 * The last curve is the raglan armhole run backwards, so panel and seam must change together. The
 * outer corners lie well past the sleeve, so the panel doesn't describe the sleeve's own edge.
 */
function raglanPanels({ shoulder, neck, armpit, cuff: [outer, inner] }: Frame): string {
  return [1, -1]
    .map(side => {
      const p = (x: number, y: number) => at([x * side, y]);
      return (
        `M${p(neck, 0)}C${p(neck + 40, 14)} ${p(shoulder - 30, SLOPE * 0.7)} ${p(shoulder, SLOPE)}` +
        `L${p(shoulder + 20, SLOPE - 40)}L${p(outer[0] + 90, 90)}L${p(outer[0] + 60, outer[1] + 60)}` +
        `L${p(inner[0] + 6, inner[1] + 20)}L${p(...armpit)}` +
        `C${p(armpit[0] - 60, 190)} ${p(neck + 40, 90)} ${p(neck, 4)}Z`
      );
    })
    .join('');
}

function cordsOf({ neck, zip, isBack }: TopCut, { drop, hem }: Frame): Cord[] {
  if (isBack) return [];
  const laces: Cord = { path: 'M-34 112C-40 170-36 230-42 292M34 112C42 176 36 216 40 268', width: 6 };
  // A half zip ends 170 below the neckline: with a collar, whose front is 84 deep, it runs from 88
  // to 254.
  const end = zip === 'half' ? drop + 170 : hem;
  return [
    ...(neck === 'hood' ? [laces] : []),
    ...(zip ? [{ path: `M0 ${drop + 4}V${end}`, width: 9, isMetal: true as const }] : []),
  ];
}

// ---- folds

type DrawFold = (path: string, width: number, height: number) => Fold;
/**
 * A negative height presses a groove into the cloth, since softHeights adds folds to the surface.
 */
type DrawFolds = (width: number, height: number, ...points: Point[]) => Fold;
const fold: DrawFold = (path, width, height) => ({ path, width, height });
const folds: DrawFolds = (width, height, ...points) => fold(onBothSides(points), width, height);

/**
 * The first runs down the sleeve, the others across it, ridge and groove in turn. Points hang on
 * shoulder and chest, so they move with the size.
 */
const longSleeveFolds = ({ chest: w, shoulder: s }: Frame): Fold[] => [
  folds(34, 6, [s + 6, 90], [s + 60, 190], [w + 50, 330], [w + 100, 560]),
  folds(22, -6, [w + 6, 260], [w + 60, 300], [w + 90, 330], [w + 124, 340]),
  folds(22, 6, [w + 30, 410], [w + 70, 420], [w + 110, 440], [w + 146, 470]),
  folds(20, -5, [w + 56, 520], [w + 90, 520], [w + 124, 530], [w + 160, 550]),
];
const shortSleeveFolds = ({ chest: w, shoulder: s }: Frame): Fold[] => [
  folds(34, 5, [s + 4, 70], [s + 40, 120], [w + 40, 190], [w + 84, 270]),
  folds(22, -4.6, [w, 240], [w + 16, 240], [w + 50, 220], [w + 90, 190]),
];

/** Where cloth hangs from: armpits and shoulders; and where it falls loosely: the hem. */
function foldsOf(frame: Frame, isBack: boolean): Fold[] {
  const { chest: w, shoulder: s, length, isLong, hasSleeves } = frame;
  // The loose folds aren't symmetrical. On the back they change sides, as they would for someone
  // walking around the garment.
  const turned = isBack ? -1 : 1;
  /** A curve with its points as shares of chest and length. */
  const loose = (...points: Point[]): string => {
    // With a chest of 280 and a length of 740, [0.1, 0.52] becomes 28 384.8, and -28 384.8 on the
    // back.
    const [start, ...curve] = points.map(([x, y]) => `${x * turned * w} ${length * y}`);
    return `M${start}C${curve.join(' ')}`;
  };
  const sleeves = isLong ? longSleeveFolds : shortSleeveFolds;
  return [
    folds(26, 5, [w - 14, 250], [w * 0.72, 300], [w * 0.52, 330], [w * 0.36, 400]),
    folds(30, -5, [w - 16, 272], [w * 0.8, 350], [w * 0.7, 430], [w * 0.62, 520]),
    folds(34, 4.6, [w - 20, 300], [w * 0.86, 420], [w * 0.84, 540], [w * 0.8, 650]),
    fold(loose([0.1, 0.52], [0.2, 0.66], [0.08, 0.8], [0.16, 1]), 46, 4),
    fold(loose([-0.42, 0.62], [-0.5, 0.74], [-0.38, 0.86], [-0.46, 1]), 42, -4.4),
    fold(loose([0.6, 0.7], [0.54, 0.8], [0.62, 0.9], [0.56, 1]), 36, 4),
    fold(`M${-turned * s * 0.7} 70C${-turned * s * 0.5} 130 ${-turned * s * 0.2} 170 ${turned * s * 0.2} 176`, 40, 2.6),
    ...(hasSleeves ? sleeves(frame) : []),
  ];
}

/** Shirts, sweaters and hoodies. */
export function drawTop(cut: TopCut): GarmentDrawing {
  const { isBack = false, isFitted, isRibbed, isRaglan, pocket } = cut;
  const frame = frameOf(cut);
  // This shoulder is half of the one in the cut.
  const { length, neck, shoulder, hasSleeves } = frame;
  const isHooded = cut.neck === 'hood';
  const hood = isBack ? HOOD.back : HOOD.front;

  // A V shows its tip at the front; its back is round like the others.
  const neckline = neckLine(frame, cut.neck === 'v' && !isBack);
  // Closed by the neck's rear edge, which runs back to the middle at y 20. It belongs to the body,
  // and on fronts without a hood it is the inside too.
  const opening = mirrored([...neckline, ['C', [neck * 0.7, 14], [neck * 0.3, 20], [0, 20]]]);
  // The order matters: each part begins where the one before it ended.
  const outline = mirrored([...neckline, ...armLine(frame), ...sideLine(frame, isFitted)]);
  const cuffLine = onBothSides(cuffEnds(frame), 'L');
  // The moved ends are reversed so that the corners go around the patch; otherwise its sides would
  // cross.
  const cuffPatch = mirroredPatch([...frame.cuff, ...cuffEnds(frame).reverse()]);
  const edges = [...(hasSleeves ? [cuffLine] : []), onBothSides(hemLine(frame))];

  const height = length + (isHooded ? HOOD.height : 0);
  // The wider of sleeves and height decides. With long sleeves, a chest of 280 and a length of 740
  // that is 916 * 1.12, rounded to 1026.
  const side = cut.side ?? Math.round(Math.max(2 * frame.cuff[0][0], height) * MARGIN);
  // A hood is part of the body in both views, but its line is also a seam on the back, where it
  // lies over the cloth.
  return {
    side,
    origin: { x: side / 2, y: (side - length) / 2 + (isHooded ? 56 : -8) },
    body: [outline, opening, ...(isHooded ? [hood] : [])],
    seams: [
      ...(hasSleeves ? [armholes(frame, isRaglan)] : []),
      ...(isRibbed ? edges : []),
      ...(pocket === 'pouch' && !isBack ? [pouch(frame)] : []),
      ...(pocket === 'chest' && !isBack ? [chestPocket(frame)] : []),
      ...(isHooded && isBack ? [hood] : []),
      ...(isHooded ? [] : [collarLine(neckline, frame)]),
    ],
    stitches: isRibbed ? [] : edges,
    folds: foldsOf(frame, isBack),
    ribs: isRibbed ? [...(hasSleeves ? [cuffPatch] : []), hemPatch(frame)] : [],
    inside: isBack ? [] : [isHooded ? HOOD.opening : opening],
    cords: cordsOf(cut, frame),
    panels: isRaglan && hasSleeves ? [raglanPanels(frame)] : [],
    measures: {
      shoulder_width: { start: [-shoulder, SLOPE], end: [shoulder, SLOPE] },
      length: { start: [neck, 0], end: [neck, length] },
    },
  };
}
