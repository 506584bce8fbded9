const LONG_SIDE = 2;
/** For each unit of length. */
const SEGMENTS = 300;
/** However long and low a picture is, its block has a face. */
const SHORTEST = 0.01;

export interface Face {
  width: number;
  height: number;
  columns: number;
  rows: number;
}

/** The block's front in the picture's proportions, and how finely it is carved. */
export const faceSize = (width: number, height: number): Face => {
  const short = Math.max(
    SHORTEST,
    Math.round((100 * LONG_SIDE * Math.min(width, height)) / Math.max(width, height)) / 100,
  );
  const [w, h] = width > height ? [LONG_SIDE, short] : [short, LONG_SIDE];
  const segments = (length: number) => Math.max(1, Math.floor(Number((SEGMENTS * length).toFixed(6))));
  return { width: w, height: h, columns: segments(w), rows: segments(h) };
};
