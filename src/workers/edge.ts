export interface EdgePicture {
  /** Three bytes a pixel: white where the brightness changes most. */
  rgbData: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** Finds the edges in a picture of four bytes a pixel. */
export function edge({ data, width, height }: { data: ArrayLike<number>; width: number; height: number }): EdgePicture {
  if (!(width > 0 && height > 0)) throw new Error('Invalid width or height');
  const bright = new Float32Array(width * height);
  for (let i = 0; i < bright.length; i++)
    bright[i] = 0.299 * data[i * 4] + 0.587 * data[i * 4 + 1] + 0.114 * data[i * 4 + 2];
  const rgbData = new Uint8ClampedArray(width * height * 3);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const [up, down] = [Math.max(0, y - 1) * width, Math.min(height - 1, y + 1) * width];
      const [left, right] = [Math.max(0, x - 1), Math.min(width - 1, x + 1)];
      const row = y * width;
      const corner = bright[down + right] - bright[up + left];
      const other = bright[up + right] - bright[down + left];
      const across = corner + other + 2 * (bright[row + right] - bright[row + left]);
      const along = corner - other + 2 * (bright[down + x] - bright[up + x]);
      // A step from black to white is four times its height.
      rgbData.fill(Math.hypot(across, along) / 4, (row + x) * 3, (row + x) * 3 + 3);
    }
  return { rgbData, width, height };
}
