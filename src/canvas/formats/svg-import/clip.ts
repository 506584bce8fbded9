import type { PathData } from '@/geometry/path-data';
import type { Rectangle, RectangleLike } from '@/geometry/rectangle';
import { workOn } from './area-work';
import { boxOf, combineAreas, rectangleArea, sizeOf } from './areas';
import { nearOf } from './near';

/** In pairs of edges that are held against each other. The page is silent meanwhile, for some seconds at most. */
const MOST_FOR_ONE = 5e8;
/** For all elements of a drawing; maps and halftones behind a coast need a fifth. */
const MOST_FOR_ALL = 1e10;
/** In all lines of a drawing. They take the page some seconds, and no plan has as many that anybody sees. */
const MOST_DASHES = 300_000;

/** What is known of a drawing's clips, and what finding out more may still cost: a few lines can ask for years of work. */
export class ClipReading {
  readonly #areas = new Map<Element, PathData | undefined>();
  #workForOne = 0;
  #workForAll = 0;
  /** Whoever divides a line takes its own from them; from then on lines stay whole. */
  dashesLeft = MOST_DASHES;

  /** `omit` hears of those that can't be read. */
  constructor(readonly omit: (kind: string) => void) {}

  /** The area of a clip path or mask in its own units: worked out once, whatever it clips. */
  areaOnce(source: Element, read: () => PathData | undefined): PathData | undefined {
    if (!this.#areas.has(source)) {
      // Where it leads back to itself, nobody can say what it shows.
      this.#areas.set(source, undefined);
      this.#areas.set(source, read());
    }
    return this.#areas.get(source)?.clone();
  }

  /** To be called before each element. */
  beginElement(): void {
    this.#workForOne = 0;
  }

  /** Whether these may still be combined. */
  affords(...paths: PathData[]): boolean {
    const left = Math.min(MOST_FOR_ONE - this.#workForOne, MOST_FOR_ALL - this.#workForAll);
    if (left <= 0) return false;
    return this.spend(workOn(paths, left));
  }

  /** Takes this from what may be done. False when that is more than was left. */
  spend(work: number): boolean {
    this.#workForOne += work;
    this.#workForAll += work;
    return this.#workForOne <= MOST_FOR_ONE && this.#workForAll <= MOST_FOR_ALL;
  }

  /** What is seen through one clip after another. */
  narrow(outer: Clip | undefined, path: PathData): Clip {
    const own = new Clip(path, this);
    const near = outer?.around(own.box);
    if (!outer || !near || near.covers(own.box)) return own;
    if (own.covers(outer.box)) return outer;
    if (this.affords(near.path, path)) return new Clip(combineAreas(near.path, path, 'INTERSECT'), this);
    this.omit('clip');
    return outer;
  }
}

/** A clip isn't divided before so many edges were asked for what they hide: most clips are for one element alone. */
const WORTH_DIVIDING = 400;
/** Halves share a strip in the middle, so that what is small lies within one of them. */
const HALF = 0.6;

interface Half {
  area: RectangleLike;
  /** Whether nothing of a box is in the rest. */
  holds: (box: Rectangle) => boolean;
  clip?: Clip;
}

/** Both ways to halve a box, the one across its longer side first. */
function halvesOf({ x, y, width, height }: Rectangle): Half[] {
  const [across, down] = [HALF * width, HALF * height];
  const [right, bottom] = [x + width - across, y + height - down];
  const sides: Half[] = [
    { area: { x, y, width: across, height }, holds: box => box.right <= x + across },
    { area: { x: right, y, width: across, height }, holds: box => box.left >= right },
  ];
  const ends: Half[] = [
    { area: { x, y, width, height: down }, holds: box => box.bottom <= y + down },
    { area: { x, y: bottom, width, height: down }, holds: box => box.top >= bottom },
  ];
  return width > height ? [...sides, ...ends] : [...ends, ...sides];
}

/** An area, in the drawing's units, outside which nothing of some elements is seen. */
export class Clip {
  readonly box: Rectangle;
  readonly #isRectangle: boolean;
  #halves?: Half[];
  #asked = 0;

  constructor(
    readonly path: PathData,
    private readonly reading: ClipReading,
  ) {
    this.box = boxOf(path);
    const whole = this.box.width * this.box.height;
    this.#isRectangle = path.commandCount <= 6 && whole > 0 && Math.abs(sizeOf(path) - whole) <= 1e-5 * whole;
  }

  /** Nobody sees whether so much is hidden. */
  get hair(): number {
    return 1e-3 * Math.max(this.box.width, this.box.height);
  }

  /** Whether nothing of a box is hidden. May deny it where that takes a closer look. */
  covers(box: Rectangle, hair = this.hair): boolean {
    return this.#isRectangle && this.reaches(box, hair);
  }

  /** Whether a box lies within that of the clip. */
  reaches({ left, top, right, bottom }: Rectangle, hair: number): boolean {
    const { box } = this;
    return left >= box.left - hair && top >= box.top - hair && right <= box.right + hair && bottom <= box.bottom + hair;
  }

  /** Whether its edge has a point within an upright rectangle: then it hides something of that, without a closer look. */
  runsWithin(area: PathData): boolean {
    const { left, top, right, bottom } = boxOf(area);
    let isFound = false;
    this.path.forEachCommand(({ values }) => {
      const [x, y] = values.slice(-2);
      isFound ||= x > left && x < right && y > top && y < bottom;
    });
    return isFound;
  }

  /** The same clip as far as a box is concerned, with little of what lies elsewhere: thousands of dots may be cut by it. */
  around(box: Rectangle): Clip {
    this.#asked += this.path.commandCount;
    if (this.#isRectangle || this.#asked < WORTH_DIVIDING) return this;
    this.#halves ??= halvesOf(this.box);
    const half = this.#halves.find(({ holds }) => holds(box));
    if (!half) return this;
    half.clip ??= this.#within(half.area);
    return half.clip === this ? this : half.clip.around(box);
  }

  #within(area: RectangleLike): Clip {
    const half = rectangleArea(area);
    const near = nearOf(this.path, half);
    if (!this.reading.affords(half, near)) return this;
    return new Clip(combineAreas(half, near, 'INTERSECT'), this.reading);
  }

  /** The part that hides something of a box; nothing when all of it is seen. */
  over(box: Rectangle): Clip | undefined {
    const { hair } = this;
    const near = this.around(box);
    if (near.covers(box, hair)) return undefined;
    if (!near.reaches(box, hair)) return near;
    const [width, height] = [box.width - 2 * hair, box.height - 2 * hair].map(size => Math.max(hair, size));
    const whole = rectangleArea({ x: box.x + hair, y: box.y + hair, width, height });
    if (near.runsWithin(whole)) return near;
    const path = nearOf(near.path, whole);
    if (!this.reading.affords(whole, path)) return near;
    return combineAreas(whole, path, 'DIFFERENCE').commandCount ? near : undefined;
  }
}
