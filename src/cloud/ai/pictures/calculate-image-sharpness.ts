/** Small pictures count as blurred, whatever they show. */
const [SMALL, OF_SMALL] = [500, 10];

/** How much neighbouring pixels differ: the variance of the picture's Laplacian. Its border counts as even. */
export function calculateImageSharpness({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): number {
  if (width < SMALL && height < SMALL) return OF_SMALL;
  const grey = new Float32Array(width * height);
  for (let i = 0; i < grey.length; i++)
    grey[i] = 0.299 * data[4 * i] + 0.587 * data[4 * i + 1] + 0.114 * data[4 * i + 2];
  const edges = new Float32Array(grey.length);
  let sum = 0;
  for (let y = 1; y < height - 1; y++)
    for (let i = y * width + 1; i < (y + 1) * width - 1; i++) {
      edges[i] = grey[i - width] + grey[i - 1] - 4 * grey[i] + grey[i + 1] + grey[i + width];
      sum += edges[i];
    }
  const mean = sum / edges.length;
  let squares = 0;
  for (const edge of edges) squares += (edge - mean) ** 2;
  return squares / edges.length;
}
