import { pick } from 'lodash-es';
import type { LibraryCommand } from '@/geometry/library-commands';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { PATH_FILL_RULE } from '@/geometry/path-kit';
import { PathCommandRecorder } from '@/geometry/path-operations';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { BOOL_OP } from '../enums';
import type { ElementRecord } from './element';
import { pickInheritableAttributes } from './inherited-attributes';
import { createDisplayByType } from './kinds';
import { combineDisplaysToPath, type ShapeElement } from './merge-paths';
import type { PathElement } from './path-element';
import { DIContainer, SKIA_BOOL_WORKER } from './services';

/** What the boolean path service takes of each element: its outline in the frame, no matrix, and its fill rule. */
export type BoolPathInfo = [commands: LibraryCommand[], matrix: undefined, fillRule: string];

export function collectBoolPathInfos(displays: readonly ShapeElement[], matrix?: MatrixLike | null): BoolPathInfo[] {
  const toFrame = matrix ? Matrix.from(matrix).invert() : new Matrix();
  return displays.map(display => {
    const recorder = new PathCommandRecorder(Matrix.product(toFrame, display.worldTransform));
    display.toPathData().runOn({ path: recorder });
    return [recorder.commands, undefined, display.fillRule ?? PATH_FILL_RULE.NONZERO];
  });
}

export interface BoolTask {
  runTask(): Promise<{ dPath: string; fillRule: string }>;
  cancelTask(): void;
}

export interface BoolService {
  bool(request: { op: string; pathInfos: BoolPathInfo[] }): BoolTask;
}

/** Which element gives a union its looks: the lowest one, and the last of the list when it is among the lowest. */
function chooseReference(displays: readonly ShapeElement[]): ShapeElement {
  const lowest = Math.min(...displays.map(({ zOrder }) => zOrder));
  const last = displays[displays.length - 1];
  return last.zOrder === lowest ? last : displays.find(({ zOrder }) => zOrder === lowest)!;
}

/** Keeps elements united into one outline. */
export class WeldModule {
  lastWeldTask: BoolTask | undefined;
  #result: PathElement[] = [];
  #isComputing = false;
  /** Lets go whoever awaits a task that a newer one replaces: a cancelled task may never settle by itself. */
  #release: () => void = () => {};
  #newest: Promise<void> = Promise.resolve();

  /** The united element, if there is one; owned by the module. */
  get weldSVG(): readonly PathElement[] {
    return this.#result;
  }

  get isWeldCompute(): boolean {
    return this.#isComputing;
  }

  /**
   * Unites elements, or only merges them without `compute`. Resolves when the result is in place; a call that a newer
   * one replaces resolves with that one.
   */
  async weld(
    displays: readonly ShapeElement[],
    matrix: MatrixLike,
    compute = true,
    attributes: ElementRecord = {},
  ): Promise<void> {
    if (!displays.length) {
      console.warn('weld group is empty');
      return;
    }
    if (!compute) {
      const merged = combineDisplaysToPath(displays, matrix);
      this.clear();
      if (merged) this.#result = [merged];
      return;
    }
    this.#newest = this.#unite(displays, matrix, attributes);
    let awaited: Promise<void>;
    do {
      awaited = this.#newest;
      await awaited;
    } while (awaited !== this.#newest);
  }

  async #unite(displays: readonly ShapeElement[], matrix: MatrixLike, attributes: ElementRecord): Promise<void> {
    const service = DIContainer.getInstance().resolve<BoolService>(SKIA_BOOL_WORKER);
    const pathInfos = collectBoolPathInfos(displays, matrix);
    this.#cancel();
    this.#isComputing = true;
    const task = service.bool({ op: BOOL_OP.UNION, pathInfos });
    this.lastWeldTask = task;
    const replaced = new Promise<undefined>(resolve => (this.#release = () => resolve(undefined)));
    try {
      const union = await Promise.race([task.runTask(), replaced]);
      if (!union || this.lastWeldTask !== task) return;
      const display = buildUnion(displays, union, attributes);
      if (!display) throw new Error('The united path could not be built');
      this.#destroyResult();
      this.#result = [display];
    } catch (error) {
      if (this.lastWeldTask === task) console.error('weld error:', error);
    } finally {
      if (this.lastWeldTask === task) this.#isComputing = false;
    }
  }

  clear(): void {
    this.#destroyResult();
    this.#cancel();
    this.#isComputing = false;
  }

  #cancel(): void {
    const task = this.lastWeldTask;
    this.lastWeldTask = undefined;
    this.#release();
    task?.cancelTask();
  }

  #destroyResult(): void {
    for (const display of this.#result) display.destroy();
    this.#result = [];
  }
}

const SHAPE_FIELDS = [
  'dPath',
  'fillRule',
  'x',
  'y',
  'angle',
  'scale',
  'skew',
  'pivot',
  'localSkew',
  'offsetX',
  'offsetY',
  'width',
  'height',
] as const;

/** Stored outlines that lie over each other, as one outline. Lines enclose nothing that could be united. */
export async function weldRecords(records: ElementRecord[]): Promise<ElementRecord[]> {
  const outlines = records.flatMap(record => {
    const outline = createDisplayByType<PathElement>(DISPLAY_TYPE.PATH, record);
    outline?.position.set(record.offsetX ?? 0, record.offsetY ?? 0);
    return outline ?? [];
  });
  const module = new WeldModule();
  try {
    if (outlines.length < 2 || !outlines.every(({ isClosePath }) => isClosePath)) return records;
    await module.weld(outlines, new Matrix());
    const [united] = module.weldSVG;
    return united ? [{ ...records[0], ...pick(united.toJSON(), SHAPE_FIELDS) }] : records;
  } catch (error) {
    console.error('weld error:', error);
    return records;
  } finally {
    module.clear();
    for (const outline of outlines) outline.destroy();
  }
}

function buildUnion(
  displays: readonly ShapeElement[],
  { dPath, fillRule }: { dPath: string; fillRule: string },
  attributes: ElementRecord,
): PathElement | undefined {
  const reference = chooseReference(displays);
  const { fillColor, lineColor, viewType } = reference.config ?? {};
  return createDisplayByType<PathElement>(DISPLAY_TYPE.PATH, {
    dPath,
    fillRule,
    graphicX: 0,
    graphicY: 0,
    isFill: displays.every(({ isFill }) => isFill),
    fillColor,
    lineColor,
    ...pickInheritableAttributes(reference),
    ...attributes,
    viewType,
  });
}
