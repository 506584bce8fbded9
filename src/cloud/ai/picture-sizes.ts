/**
 * Converts a ratio into a size in pixels and a size into its shortest ratio, and builds addresses
 * of resized pictures. Equal sides give 1024 each.
 */
export function getImageSizeByRatio(ratio: string): { width: number; height: number } {
  const [width = 1, height = 1] = ratio.split(':').map(Number);
  return width === height ? { width: 1024, height: 1024 } : { width: width * 192, height: height * 192 };
}

/**
 * Euclid's algorithm: 576 and 768 lead to 192 and 0, so 192 is the divisor and the ratio 3:4.
 */
const divisor = (one: number, other: number): number => (other ? divisor(other, one % other) : one);
export function getImageRatioBySize(width: number, height: number): string {
  if (!width || !height) return '1:1';
  const common = divisor(width, height);
  return `${width / common}:${height / common}`;
}

/** The address at which the storage gives the picture in another size. */
export function getImageOssResizeBySize(
  url: string,
  size: { width: number; height: number },
  width: number,
  mode = 'fixed',
): string {
  const height = Math.floor((width * size.height) / size.width);
  return `${url}?x-oss-process=image/resize,w_${width},h_${height},m_${mode},limit_0/format,webp`;
}
