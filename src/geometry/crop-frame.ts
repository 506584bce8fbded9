export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}
type Size = Pick<Area, 'width' | 'height'>;

/** "free", "primary" for the picture's own, or two numbers such as "16:9". */
export const CROP_RATIOS = ['free', 'primary', '1:1', '3:2', '4:3', '3:4', '2:3', '16:9', '9:16'] as const;
export type CropRatio = (typeof CROP_RATIOS)[number];

/** Width for each height, or nothing where any shape will do. */
export function ratioOf(ratio: CropRatio, picture: Size): number | undefined {
  if (ratio === 'free') return undefined;
  if (ratio === 'primary') return picture.width / picture.height;
  const [width, height] = ratio.split(':').map(Number);
  return width / height;
}

/** The largest part of a picture in a shape, from its middle. */
export function largestArea({ width, height }: Size, ratio = width / height): Area {
  const size = ratio > width / height ? { width, height: width / ratio } : { width: height * ratio, height };
  return { x: (width - size.width) / 2, y: (height - size.height) / 2, ...size };
}

const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), Math.max(low, high));

/** The same part, moved as little as can be so that all of it lies on the picture. */
export function keepInside(area: Area, picture: Size): Area {
  return {
    ...area,
    x: clamp(area.x, 0, picture.width - area.width),
    y: clamp(area.y, 0, picture.height - area.height),
  };
}

/** Shows more (above 1) or less of the picture in a frame that stays. */
export function zoomArea(area: Area, factor: number, picture: Size): Area {
  const most = Math.min(picture.width / area.width, picture.height / area.height);
  const least = 1 / Math.min(area.width, area.height);
  const scale = clamp(factor, least, most);
  const [width, height] = [area.width * scale, area.height * scale];
  return keepInside(
    { x: area.x + (area.width - width) / 2, y: area.y + (area.height - height) / 2, width, height },
    picture,
  );
}

/** Resizes from the middle. A missing side follows the ratio, or stays. */
export function sizeArea(area: Area, size: Partial<Size>, picture: Size, ratio?: number): Area {
  let { width = area.width, height = area.height } = size;
  if (ratio) {
    if (size.width === undefined) width = height * ratio;
    else height = width / ratio;
    const shrink = Math.min(1, picture.width / width, picture.height / height);
    [width, height] = [width * shrink, height * shrink];
  }
  [width, height] = [clamp(width, 1, picture.width), clamp(height, 1, picture.height)];
  const center = { x: area.x + area.width / 2, y: area.y + area.height / 2 };
  return keepInside({ x: center.x - width / 2, y: center.y - height / 2, width, height }, picture);
}

/** -1 for the left or upper side, 1 for the other one, 0 for neither. */
export type Handle = readonly [x: -1 | 0 | 1, y: -1 | 0 | 1];
export const HANDLES: readonly Handle[] = [
  ...([
    [-1, -1],
    [0, -1],
    [1, -1],
    [1, 0],
  ] as const),
  ...([
    [1, 1],
    [0, 1],
    [-1, 1],
    [-1, 0],
  ] as const),
];

/** Pulls a side or corner by a distance; the opposite one stays. */
export function pullHandle(area: Area, [hx, hy]: Handle, dx: number, dy: number, picture: Size, ratio?: number): Area {
  const anchor = { x: hx < 0 ? area.x + area.width : area.x, y: hy < 0 ? area.y + area.height : area.y };
  // From the anchor to the edge of the picture.
  const room = {
    width: hx < 0 ? anchor.x : picture.width - anchor.x,
    height: hy < 0 ? anchor.y : picture.height - anchor.y,
  };
  let width = clamp(area.width + hx * dx, 1, room.width);
  let height = clamp(area.height + hy * dy, 1, room.height);
  if (ratio) {
    if (!hx || (hy && height * ratio > width)) width = height * ratio;
    else height = width / ratio;
    const shrink = Math.min(1, room.width / width, room.height / height);
    [width, height] = [width * shrink, height * shrink];
  }
  return { x: hx < 0 ? anchor.x - width : anchor.x, y: hy < 0 ? anchor.y - height : anchor.y, width, height };
}
