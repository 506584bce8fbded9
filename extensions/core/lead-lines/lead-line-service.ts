import { memoize } from 'lodash-es';
import type { SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import {
  ErrorCode,
  TangentLineType,
  type LeadLineAnswer,
  type LeadLineEntry,
  type LeadLineService,
  type ManualModeType,
} from '@/protocol/lead-lines';
import { linesOf, outlinesOf, ringsOf, setLines, type Outlines } from './element-lines';
import { drawLeadLine, pathOf, type LeadLine, type Ring } from './lead-line';
import { NewLines } from './new-lines';
import { Obstacles } from './obstacles';

type Recording = { needRecord?: boolean };

const TOOL_MODE = 'TANGENT_LINE_EDIT';
/** What is left of a length that nowhere fits. */
const SHORTER = [1, 0.75, 0.5, 0.3];
const SHORTEST = 0.3;

/** Makes, checks and repairs the lead lines of the canvas that is worked on. */
export class LeadLines implements LeadLineService {
  /** Of the lines made last; lines drawn by a mere click are as long. */
  length = 1;
  highlighted: { ids: ReadonlySet<string>; color?: string } = { ids: new Set() };

  constructor(
    private readonly findCanvas: () => QCanvas | undefined,
    /** Lines or their colours have changed. */
    private readonly report: () => void,
    private readonly isCut: (element: SceneElement) => boolean = () => true,
    private readonly room?: { width: number; height: number },
  ) {}

  get canvas(): QCanvas | undefined {
    return this.findCanvas();
  }

  #elements(ids?: readonly string[]): SceneElement[] {
    return this.canvas?.getInteractiveElements(ids && { ids: [...ids] }) ?? [];
  }

  /** With all lines but those of elements that get new ones. */
  #obstacles(
    canvas: QCanvas,
    renewed: ReadonlySet<SceneElement> = new Set(),
    find = (element: SceneElement): Outlines => outlinesOf(canvas, element),
  ): Obstacles {
    const elements = canvas.getInteractiveElements().filter(({ visible, type }) => visible && hasOutlines(type));
    const outlines = elements.map(find);
    const rings = new Map(elements.map((element, at) => [element, outlines[at].rings]));
    const openLines = outlines.flatMap(own => own.openLines);
    const cut = elements.filter(element => this.isCut(element));
    const cuts = cut.flatMap(element => rings.get(element)!);
    const obstacles = new Obstacles([...rings.values()].flat(), cuts, this.room, openLines);
    for (const [element, own] of rings)
      if (!renewed.has(element))
        for (const line of linesOf(element))
          if (own[line.ring]) obstacles.add(line.id, drawLeadLine(own[line.ring], line));
    return obstacles;
  }

  /** Of one element, in millimetres. */
  drawnLines(id: string, canvas = this.canvas): PointLike[][] {
    const [element] = canvas?.getInteractiveElements({ ids: [id] }) ?? [];
    if (!canvas || !element || !linesOf(element).length) return [];
    const rings = ringsOf(canvas, element);
    return linesOf(element).flatMap(line => (rings[line.ring] ? [drawLeadLine(rings[line.ring], line)] : []));
  }

  /**
   * For a job that cuts these elements, x and y in turn. Elements move after their lines were made, and copies take theirs
   * along: a line that would cut into another part or leave the work area by now is left out.
   */
  linesToCut(elements: readonly SceneElement[], canvas: QCanvas): { lines: Map<string, number[][]>; isAll: boolean } {
    const lines = new Map<string, number[][]>();
    if (!elements.some(element => linesOf(element).length)) return { lines, isAll: true };
    const cut = elements.filter(({ type }) => hasOutlines(type));
    const outlines = cut.map(element => outlinesOf(canvas, element));
    const rings = outlines.map(own => own.rings);
    const openLines = outlines.flatMap(own => own.openLines);
    const obstacles = new Obstacles(rings.flat(), rings.flat(), this.room, openLines);
    let isAll = true;
    cut.forEach(({ id, customData }, i) => {
      const own = linesOf({ customData }).filter(({ ring }) => rings[i][ring]);
      const free = own.filter(line => obstacles.isFree(rings[i][line.ring], line));
      isAll &&= free.length === own.length;
      lines.set(
        id,
        free.map(line => drawLeadLine(rings[i][line.ring], line).flatMap(({ x, y }) => [x, y])),
      );
    });
    return { lines, isAll };
  }

  async generateAuto(
    ids: string[],
    { tangentLineType, length }: { tangentLineType: TangentLineType; length: number },
    { needRecord = true }: Recording = {},
  ): Promise<LeadLineAnswer> {
    const { canvas } = this;
    const given = this.#elements(ids);
    const elements = given.filter(({ type }) => takesLines(type));
    if (!canvas || !elements.length) return { code: whyNone(given) };
    this.length = length;
    // Thousands of elements take seconds each time.
    const find = memoize((element: SceneElement) => outlinesOf(canvas, element));
    const isOutside = tangentLineType === TangentLineType.OUTSIDE;
    const made = new NewLines(this.#obstacles(canvas, new Set(elements), find), { length, isOutside });
    const changes = elements.flatMap(element => {
      const { rings } = find(element);
      return rings.length ? [{ element, lines: made.leadTo(rings) }] : [];
    });
    if (!changes.length) return { code: ErrorCode.ALL_DISPLAY_UNCLOSED };
    setLines(canvas, changes, needRecord);
    this.changeLineColor([]);
    if (made.failed.length) return { code: ErrorCode.HAS_FAIL_LINE, data: made.failed };
    return {
      code: made.isAnySurrounded ? ErrorCode.HAS_COM_EDGE_ELE : 0,
      data: changes.map(({ element: { id, groupTag } }) => ({ id, groupTag })),
    };
  }

  async checkTangentLine({ displays }: { displays: { id: string }[] }): Promise<LeadLineEntry[] | undefined> {
    const { canvas } = this;
    if (!canvas) return undefined;
    const obstacles = this.#obstacles(canvas);
    return this.#elements(displays.map(({ id }) => id)).flatMap(element => {
      const wrong = wrongLines(canvas, obstacles, element);
      return wrong.length ? [{ id: element.id, tangentLineData: wrong.map(line => ({ ...line })) }] : [];
    });
  }

  /** A line that is in the way looks for another place, and gets shorter when there is none. */
  async autoRepair(displays: { id: string }[], { needRecord = true }: Recording = {}) {
    const { canvas } = this;
    if (!canvas) return undefined;
    const obstacles = this.#obstacles(canvas);
    const left: LeadLine[] = [];
    const changes = this.#elements(displays.map(({ id }) => id)).flatMap(element => {
      const wrong = new Set(wrongLines(canvas, obstacles, element));
      if (!wrong.size) return [];
      const rings = ringsOf(canvas, element);
      const lines = linesOf(element).flatMap(line => {
        if (!wrong.has(line)) return line;
        const ring = rings[line.ring];
        // Its outline has gone.
        if (!ring) return [];
        const repaired = repair(obstacles, ring, line);
        if (!repaired) left.push(line);
        return repaired ?? line;
      });
      return [{ element, lines }];
    });
    if (changes.length) setLines(canvas, changes, needRecord);
    this.changeLineColor([]);
    return left.map(line => ({ ...line }));
  }

  changeLineColor(ids: string[], color?: string): void {
    this.highlighted = { ids: new Set(ids), color };
    this.report();
  }

  isExitTangentLine(ids: string[]): boolean {
    return this.#elements(ids).some(element => linesOf(element).length > 0);
  }

  removeTangentLine(ids: string[], { needRecord = true }: Recording = {}): void {
    const changes = this.#elements(ids).flatMap(element => (linesOf(element).length ? [{ element, lines: [] }] : []));
    if (!this.canvas || !changes.length) return;
    setLines(this.canvas, changes, needRecord);
    this.report();
  }

  updateTangentLineEditMode(mode: ManualModeType, { needRecord = false }: Recording = {}): void {
    this.canvas?.updateSubEditMode(TOOL_MODE, { mode, willRecord: needRecord });
  }

  finishCurMode({ needRecord = false }: Recording = {}): void {
    const { canvas } = this;
    if (canvas?.subEditMode === TOOL_MODE) canvas.updateSubEditMode(null, { willRecord: needRecord });
  }

  getTangentLineDataById(ids?: string[]): LeadLineEntry[] {
    const { canvas } = this;
    return this.#elements(ids).flatMap(element => {
      const lines = linesOf(element);
      if (!canvas || !lines.length) return [];
      const rings = ringsOf(canvas, element);
      const path = (line: LeadLine) => (rings[line.ring] ? pathOf([drawLeadLine(rings[line.ring], line)]) : '');
      return [{ id: element.id, tangentLineData: lines.map(line => ({ ...line, path: path(line) })) }];
    });
  }
}

const hasOutlines = (type: string) => type !== DISPLAY_TYPE.BITMAP;
/** Letters get no lead lines, but may be cut out. */
const takesLines = (type: string) => hasOutlines(type) && type !== DISPLAY_TYPE.TEXT;

/** Why none of these elements can get lines. */
function whyNone(elements: readonly SceneElement[]): ErrorCode {
  if (!elements.length) return ErrorCode.HAS_NO_CLOSE_PATH;
  const isPictures = elements.every(({ type }) => type === DISPLAY_TYPE.BITMAP);
  return isPictures ? ErrorCode.ILLEGAL_TYPE_BITMAP : ErrorCode.ILLEGAL_TYPE;
}

/** Gives the line where it fits, shorter if need be. */
function repair(obstacles: Obstacles, ring: Ring, line: LeadLine): LeadLine | undefined {
  const lengths = SHORTER.map(share => line.length * share).filter((length, i) => !i || length >= SHORTEST);
  for (const length of lengths) {
    const place = obstacles.findPlace(ring, { ...line, length }, line.id);
    if (!place) continue;
    obstacles.add(line.id, drawLeadLine(ring, place));
    return { ...line, ...place };
  }
  return undefined;
}

function wrongLines(canvas: QCanvas, obstacles: Obstacles, element: SceneElement): LeadLine[] {
  const lines = linesOf(element);
  if (!lines.length) return [];
  const rings = ringsOf(canvas, element);
  return lines.filter(line => !rings[line.ring] || !obstacles.isFree(rings[line.ring], line, line.id));
}
