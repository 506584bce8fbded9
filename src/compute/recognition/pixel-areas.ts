/**
 * What hangs together, and how far it reaches along the longer side of its box, in pixels. A thin line also does by the
 * corners of its pixels.
 */
export function* areasOf(
  marks: Uint8Array,
  width: number,
  { isLine = false } = {},
): Generator<{ pixels: number[]; extent: number }> {
  const isOpen = marks.slice();
  for (let start = 0; start < isOpen.length; start++) {
    if (!isOpen[start]) continue;
    const pixels = [start];
    isOpen[start] = 0;
    let [left, right, bottom] = [width, 0, 0];
    for (let index = 0; index < pixels.length; index++) {
      const pixel = pixels[index];
      const x = pixel % width;
      left = Math.min(left, x);
      right = Math.max(right, x);
      bottom = Math.max(bottom, pixel);
      const [before, after] = [x > 0 ? pixel - 1 : -1, x < width - 1 ? pixel + 1 : -1];
      const around = [before, after, pixel - width, pixel + width];
      if (isLine) for (const side of [before, after]) if (side >= 0) around.push(side - width, side + width);
      for (const next of around) {
        if (!isOpen[next]) continue;
        isOpen[next] = 0;
        pixels.push(next);
      }
    }
    // The search began in the topmost row.
    const rows = Math.floor(bottom / width) - Math.floor(start / width);
    yield { pixels, extent: Math.max(right - left, rows) + 1 };
  }
}
