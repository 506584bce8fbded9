import { mirrored, onBothSides, type Cord, type Fold, type GarmentDrawing, type Point } from './garment-drawing';

export interface BagCut {
  width: number;
  height: number;
  handle: 'short' | 'long' | 'cord' | 'none';
  /** Rounds the lower corners. */
  radius?: number;
  flap?: boolean;
}

/** How far handles rise above the bag. */
const REACH = { short: 150, long: 330, cord: 0, none: 0 };

/** The places that the lines of a bag run through, on its right half. */
interface Frame {
  /** Half of the bag's width. */
  w: number;
  height: number;
  reach: number;
  /** Where a handle is sewn on. */
  grip: number;
}

const outline = ({ w, height }: Frame, radius: number): string =>
  mirrored([
    ['M', [0, 0]],
    ['L', [w - 3, 0]],
    ['C', [w + 2, height * 0.3], [w - 2, height * 0.7], [w, height - radius]],
    ['C', [w, height - radius * 0.4], [w - radius * 0.4, height], [w - radius, height]],
    ['L', [0, height + 3]],
  ]);

const handleLine = ({ grip, reach }: Frame): string =>
  onBothSides([
    [0, -reach],
    [grip * 0.72, -reach],
    [grip, -reach * 0.9],
    [grip, -6],
  ]) +
  onBothSides(
    [
      [grip, -6],
      [grip, 26],
    ],
    'L',
  );

/** Holds one end of a handle. */
const patch = (x: number): string => `M${x - 15} 8H${x + 15}V44H${x - 15}Z`;

const flapLine = ({ w, height }: Frame): string =>
  onBothSides([
    [0, height * 0.56],
    [w * 0.4, height * 0.56],
    [w * 0.8, height * 0.54],
    [w, height * 0.5],
  ]) +
  onBothSides(
    [
      [w, height * 0.5],
      [w, 4],
    ],
    'L',
  );

/** Runs through the upper edge and hangs down at the sides. */
const cordLine = ({ w, height }: Frame): string =>
  onBothSides([
    [w - 4, 22],
    [w + 30, height * 0.4],
    [w + 20, height * 0.8],
    [w - 8, height - 10],
  ]) + `M${-w + 4} 22H${w - 4}`;

/** A smaller bag hangs with flatter folds. */
function foldsOf({ w, height }: Frame): Fold[] {
  const slack = Math.min(1, height / 400);
  /** A curve with its points as shares of half the width and of the height. */
  const fold = (breadth: number, depth: number, ...points: Point[]): Fold => {
    const [start, ...curve] = points.map(([x, y]) => `${x * w} ${y * height}`);
    return { path: `M${start}C${curve.join(' ')}`, width: breadth * slack, height: depth * slack };
  };
  return [
    fold(46, 5, [-0.8, 0.2], [-0.5, 0.42], [-0.66, 0.7], [-0.4, 1]),
    fold(54, -5, [0.5, 30 / height], [0.42, 0.3], [0.66, 0.6], [0.5, 0.94]),
    fold(60, 4, [0.06, 0.1], [-0.1, 0.4], [0.2, 0.7], [0.02, 1]),
    fold(40, 4, [-1, 0.86], [-0.4, 0.78], [0.3, 0.94], [1, 0.84]),
  ];
}

function cordsOf({ handle, flap }: BagCut, frame: Frame): Cord[] {
  const { w, reach } = frame;
  if (reach > 0) return [{ path: handleLine(frame), width: 27 }];
  if (handle === 'cord') return [{ path: cordLine(frame), width: 9 }];
  return flap ? [] : [{ path: `M${-w + 6} 14H${w - 6}`, width: 9, isMetal: true }];
}

/** Bags lie flat too. */
export function drawBag(cut: BagCut): GarmentDrawing {
  const { width, height, handle, radius = 10, flap } = cut;
  const w = width / 2;
  const reach = REACH[handle];
  const frame = { w, height, reach, grip: w * 0.48 };
  const side = Math.max(width * 1.5, (height + reach) * 1.28);
  return {
    side,
    origin: { x: side / 2, y: (side - height - reach) / 2 + reach },
    body: [outline(frame, radius)],
    seams: [...(reach > 0 ? [patch(-frame.grip), patch(frame.grip)] : []), ...(flap ? [flapLine(frame)] : [])],
    stitches: [`M${-w} 30H${w}`, ...(handle === 'none' ? [`M${-w + 8} 4V${height - 12}H${w - 8}V4`] : [])],
    folds: foldsOf(frame),
    ribs: [],
    inside: [],
    cords: cordsOf(cut, frame),
    panels: [],
    measures: {},
  };
}
