import { mirrored, type Fold, type GarmentDrawing } from './garment-drawing';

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
