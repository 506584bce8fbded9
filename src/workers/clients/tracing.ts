/*
 * Turns pictures into path data and thins out paths, all in worker pools. Colour tracing takes two
 * steps: the pixels are first split into one bitmap for each colour, then each bitmap is traced by
 * a task of its own, and the paths are returned by colour or joined into one text. The tracing
 * methods turn a cancel or a failure into a string, so callers must check the result;
 * `combinedPath` and `simplifyPath` reject when cancelled.
 */
import { pathsInDocument } from '../svg-paths';
import { WorkerPool, type AddCallback, type WorkerFactory } from '../worker-pool';

/**
 * The time is logged in `finally`, so a run that fails or is cancelled is measured as well.
 */
const timed = async <Value>(name: string, run: () => Promise<Value>): Promise<Value> => {
  const start = performance.now();
  console.debug(`${name} starts`);
  try {
    return await run();
  } finally {
    console.debug(`${name}: ${Math.round(performance.now() - start)} ms`);
  }
};

/** "cancel" when the user cancelled, "" when it failed. */
const orOutcome = async <Value>(run: () => Promise<Value>): Promise<Value | string> => {
  try {
    // The `await` is needed: a promise returned as it is would reject outside this `try`.
    return await run();
  } catch (error) {
    if ((error as Error)?.message === 'cancel') return 'cancel';
    console.error('=> tracing failed', error);
    return '';
  }
};

/**
 * Tracing hands over the whole buffer behind `data`, which leaves the caller's array empty.
 * Pictures traced together must not share a buffer, as it can be moved only once.
 */
export interface Pixels {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

/** Traces pictures along their centre lines. */
export class CenterTracingHelper extends WorkerPool {
  constructor(create: WorkerFactory) {
    super(create, 3);
  }

  /** One path text for each picture. The pixels move to the worker: copying those of a photo would stop the page. */
  genCenterTrace(
    images: Pixels[],
    { aberrationThreshold }: { aberrationThreshold?: number } = {},
    addCallback?: AddCallback,
  ): Promise<string[] | string> {
    const trace = async ({ data, width, height }: Pixels) => {
      const path = await this.executeTask<string>({
        type: 'genCenterTrace',
        params: [{ data, width, height }, aberrationThreshold],
        transfer: [data.buffer],
        addCallback,
      });
      return path.trim();
    };
    // The texts keep the order of the pictures. One failing picture makes the whole outcome "",
    // since `Promise.all` rejects with the first error.
    return orOutcome(() => timed('genCenterTrace', () => Promise.all(images.map(trace))));
  }
}

/**
 * A list in `path` holds SVG documents, from which `joinDocuments` takes the path data.
 */
export interface ColourPath {
  path: string | string[];
  color: string;
}

export interface PotraceOptions {
  aberrationThreshold?: number;
  turdsize?: number;
  alphamax?: number;
  /** One path for each colour in place of one for all. */
  layeredByColor?: boolean;
}

/** The path of each SVG document in a list, as one text. */
const joinDocuments = (documents: string[]) =>
  documents.map(document => ` ${pathsInDocument(document)[0] ?? ''}`).join('');

/** Traces the colours of a picture, whose pixels move to the worker. */
export class PotraceHelper extends WorkerPool {
  /**
   * Grouping runs other worker code than tracing, so it needs a pool with its own factory.
   */
  private readonly grouping: WorkerPool;

  constructor(create: WorkerFactory, createGrouping: WorkerFactory) {
    super(create, 3);
    this.grouping = new WorkerPool(createGrouping, 10);
  }

  convertToSvgPath(
    image: Pixels,
    options: PotraceOptions = {},
    addCallback?: AddCallback,
  ): Promise<string | ColourPath[]> {
    // Both steps lie inside one `orOutcome`, so a cancel during either gives "cancel".
    return orOutcome(async () => {
      const { data, width, height } = image;
      const bitmaps = await timed('imageDataToBitmap', () =>
        this.executeTask<Map<string, unknown> | Record<string, unknown>>({
          type: 'imageDataToBitmap',
          params: [data, options.aberrationThreshold, width, height],
          transfer: [data.buffer],
          addCallback,
        }),
      );
      return this.tracePaths(bitmaps, options, addCallback);
    });
  }

  /**
   * Does only the second step, on bitmaps already made. They are not listed for transfer, so the
   * caller can trace them again with other options.
   */
  generatorPath(
    bitmaps: Map<string, unknown> | Record<string, unknown>,
    options: PotraceOptions = {},
    addCallback?: AddCallback,
  ): Promise<string | ColourPath[]> {
    return orOutcome(() => this.tracePaths(bitmaps, options, addCallback));
  }

  /** Puts the parts of each path that belong together into one. */
  combinedPath<Item extends { path: unknown }>(items: Item[], addCallback?: AddCallback): Promise<Item[]> {
    // Items whose path is no list are passed on as they are; the others are copied with the new
    // path, so the given items stay unchanged.
    const combine = async (item: Item) =>
      Array.isArray(item.path)
        ? {
            ...item,
            path: await this.grouping.executeTask({ type: 'combinedPath', params: [item.path], addCallback }),
          }
        : item;
    return timed('combinedPath', () => Promise.all(items.map(combine)));
  }

  private tracePaths(
    bitmaps: Map<string, unknown> | Record<string, unknown>,
    { aberrationThreshold, turdsize, alphamax, layeredByColor }: PotraceOptions,
    addCallback?: AddCallback,
  ): Promise<string | ColourPath[]> {
    const trace = async ([color, bitmap]: [string, unknown]): Promise<ColourPath> => {
      // The parameters are matched by position, so their order must agree with that of `findPath`.
      const params = [bitmap, aberrationThreshold, turdsize, alphamax];
      return { color, path: await this.executeTask({ type: 'findPath', params, addCallback }) };
    };
    // Either form becomes pairs of colour and bitmap, whose order is also that of the resulting
    // paths.
    const colours = bitmaps instanceof Map ? [...bitmaps] : Object.entries(bitmaps);
    return timed('generatorPath', async () => {
      const paths = await Promise.all(colours.map(trace));
      if (layeredByColor) return paths;
      // Joining drops the colours. A list of documents with the paths A and B becomes " A B"; a
      // document without a path leaves just a space.
      return paths.map(({ path }) => (Array.isArray(path) ? joinDocuments(path) : path)).join(' ');
    });
  }
}

/** Draws paths with fewer points. */
export class PathSimplifyHelper extends WorkerPool {
  constructor(create: WorkerFactory) {
    super(create, 3);
  }

  /** One result for each path, null where it failed. */
  simplifyPath(
    paths: string | string[],
    { threshold, repeatTime, smoothAngle }: { threshold: number; repeatTime: number; smoothAngle: number },
    addCallback?: AddCallback,
  ): Promise<(string | null)[]> {
    const simplify = async (path: string) => {
      // `smoothAngle` comes before `repeatTime` here, unlike in the options.
      const params = [path, threshold, smoothAngle, repeatTime];
      try {
        return await this.executeTask<string | null>({ type: 'simplifyPath', params, addCallback });
      } catch (error) {
        // A cancel ends the whole call, while any other error costs only this path its result.
        if ((error as Error)?.message === 'cancel') throw error;
        return null;
      }
    };
    // A single text is treated as a list of one, so the answer is an array in either case.
    return Promise.all([paths].flat().map(simplify));
  }
}
