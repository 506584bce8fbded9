export interface Pixels {
  w: number;
  h: number;
  /** 1 where something is drawn. */
  data: ArrayLike<number>;
}

/**
 * Places where a border may get a corner, in walking order: its turns, the places beside them and the middles between. What
 * is drawn lies to the right.
 */
export interface Border {
  xs: Int32Array;
  ys: Int32Array;
  count: number;
}

/** How far around a crossing the pixels are counted. */
const WIDEST_LOOK = 4;

/**
 * Walks along each border between pixels that are drawn and those that aren't, outer edges one way round and holes the
 * other. Those around up to `smallest` pixels are left out. The border given is overwritten by the next one.
 */
export function walkBorders({ w, h, data }: Pixels, smallest: number, visit: (border: Border) => void): void {
  // An empty margin saves asking for the picture's edges at each step.
  const width = w + 2;
  const pixels = new Uint8Array(width * (h + 2));
  for (let y = 0; y < h; y++)
    for (let x = 0, from = y * w, to = (y + 1) * width + 1; x < w; x++) pixels[to + x] = data[from + x] === 1 ? 1 : 0;
  /** Pixels whose upper side has been walked along. */
  const walked = new Uint8Array(pixels.length);
  const border: Border = { xs: new Int32Array(1024), ys: new Int32Array(1024), count: 0 };

  // From a corner of the grid: the pixels that lie ahead to the right and to the left, for each direction, clockwise.
  const aheadRight = [0, -1, -width - 1, -width];
  const aheadLeft = [-width, 0, -1, -width - 1];
  const steps = [1, width, -1, -width];

  for (let start = width; start < pixels.length - width; start++) {
    if (!pixels[start] || pixels[start - width] || walked[start]) continue;
    border.count = 0;
    let [place, direction, area] = [start, 0, 0];
    do {
      const column = place % width;
      const row = Math.floor(place / width);
      let turn = 0;
      do {
        if (direction === 0) walked[place] = 1;
        else if (direction === 1) area += column;
        else if (direction === 3) area -= column;
        place += steps[direction];
        const right = pixels[place + aheadRight[direction]];
        const left = pixels[place + aheadLeft[direction]];
        // Where drawn pixels touch by their corners only, those are joined that are fewer.
        if (left) turn = right || isMinority(pixels, width, place) ? 3 : 1;
        else turn = right ? 0 : 1;
      } while (!turn);
      addSide(border, column - 1, row - 1, (place % width) - column, Math.floor(place / width) - row);
      direction = (direction + turn) % 4;
    } while (place !== start || direction !== 0);
    if (Math.abs(area) > smallest) visit(border);
  }
}

/** A turn and the places on the way from there to the next one. */
function addSide(border: Border, x: number, y: number, dx: number, dy: number): void {
  const length = Math.abs(dx + dy);
  let last = -1;
  for (const next of [0, 1, length >> 1, length - 1]) {
    if (next <= last) continue;
    addPlace(border, x + (dx * next) / length, y + (dy * next) / length);
    last = next;
  }
}

function addPlace(border: Border, x: number, y: number): void {
  if (border.count === border.xs.length) {
    const longer = (list: Int32Array) => {
      const next = new Int32Array(list.length * 2);
      next.set(list);
      return next;
    };
    border.xs = longer(border.xs);
    border.ys = longer(border.ys);
  }
  border.xs[border.count] = x;
  border.ys[border.count++] = y;
}

/** Whether fewer pixels are drawn than not around a corner of the grid. */
function isMinority(pixels: Uint8Array, width: number, place: number): boolean {
  const [x, y] = [place % width, Math.floor(place / width)];
  const height = pixels.length / width;
  for (let reach = 2; reach <= WIDEST_LOOK; reach++) {
    let balance = 0;
    for (let row = Math.max(0, y - reach); row < Math.min(height, y + reach); row++)
      for (let column = Math.max(0, x - reach); column < Math.min(width, x + reach); column++)
        balance += pixels[row * width + column] ? 1 : -1;
    if (balance) return balance < 0;
  }
  return false;
}
