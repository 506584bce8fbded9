/** A picture of red, green, blue and alpha, rows from the top. Written values are rounded and clamped by the list. */
export interface Pixels {
  data: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

export const emptyPixels = (width: number, height: number): Pixels => ({
  data: new Uint8ClampedArray(4 * width * height),
  width,
  height,
});

/** Half as wide and high, each pixel the mean of four. */
const halve = ({ data, width, height }: Pixels): Pixels => {
  const half = emptyPixels(width >> 1, height >> 1);
  let to = 0;
  for (let row = 0; row < half.height; row++) {
    for (let column = 0; column < half.width; column++) {
      const at = 4 * (2 * row * width + 2 * column);
      const below = at + 4 * width;
      for (let channel = 0; channel < 4; channel++) {
        half.data[to++] =
          (data[at + channel] + data[at + 4 + channel] + data[below + channel] + data[below + 4 + channel]) / 4;
      }
    }
  }
  return half;
};

/** The picture in another size; between pixels lie their means. */
export const scalePixels = (source: Pixels, width: number, height: number): Pixels => {
  // Else most pixels of a large picture would be left out.
  while (source.width >= 2 * width && source.height >= 2 * height) source = halve(source);
  const { data } = source;
  const scaled = emptyPixels(width, height);
  const place = (index: number, length: number, limit: number): [first: number, second: number, part: number] => {
    const at = Math.min(limit - 1, Math.max(0, ((index + 0.5) * limit) / length - 0.5));
    const first = Math.floor(at);
    return [first, Math.min(limit - 1, first + 1), at - first];
  };
  const columns = Array.from({ length: width }, (_, column) => place(column, width, source.width));
  let to = 0;
  for (let row = 0; row < height; row++) {
    const [top, bottom, down] = place(row, height, source.height);
    for (const [left, right, across] of columns) {
      const [topLeft, topRight] = [4 * (top * source.width + left), 4 * (top * source.width + right)];
      const [lowLeft, lowRight] = [4 * (bottom * source.width + left), 4 * (bottom * source.width + right)];
      for (let channel = 0; channel < 4; channel++) {
        const upper = data[topLeft + channel] * (1 - across) + data[topRight + channel] * across;
        const lower = data[lowLeft + channel] * (1 - across) + data[lowRight + channel] * across;
        scaled.data[to++] = upper * (1 - down) + lower * down;
      }
    }
  }
  return scaled;
};
