/** The largest picture that a canvas holds, in pixels. */
export const MAX_AREA = 16e6;
export const MAX_SIDE_LENGTH = 16384;

interface Size {
  width: number;
  height: number;
}

const scaled = ({ width, height }: Size, factor: number): Size => ({
  width: Math.max(1, Math.floor(width * factor)),
  height: Math.max(1, Math.floor(height * factor)),
});

/** The largest size within both limits that keeps the proportions. */
export function limitSize(size: Size, { maxArea = MAX_AREA, maxSideLength = MAX_SIDE_LENGTH } = {}): Size {
  const area = size.width * size.height;
  const small = area > maxArea ? scaled(size, Math.sqrt(maxArea / area)) : size;
  const longer = Math.max(small.width, small.height);
  return longer > maxSideLength ? scaled(small, maxSideLength / longer) : small;
}
