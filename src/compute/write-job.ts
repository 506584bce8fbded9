import { join } from 'node:path';
import type { JobElement, JobManifest } from '@/protocol/job-manifest';
import { drawTrack } from './gcode/draw-track';
import { GCODE_HEADER, GCodeWriter, machinePower } from './gcode/gcode-writer';
import { ScanLinePlotter } from './gcode/scan-lines';
import type { TextOutput } from './gcode/text-output';
import { CutEdges, HeldEdges } from './geometry/common-edges';
import { widenOutlines } from './geometry/cut-width';
import { findEnclosures, type PlannedCut } from './geometry/enclosures';
import { fillShapes } from './geometry/fill-shapes';
import type { Contour } from './geometry/flatten-path';
import { holdingPoints } from './geometry/holding-points';
import { joinFills } from './geometry/join-fills';
import { addLeadIns, type LedContour } from './geometry/lead-ins';
import { orderContours } from './geometry/order-contours';
import { readDrawing } from './geometry/read-drawing';
import type { SvgShape } from './geometry/read-svg';
import { SheetPlan } from './geometry/sheet-plan';
import { divide } from './geometry/stretches';
import { joinOutlines } from './geometry/whole-outlines';
import { groupElements, isCut, isFill, isVector, kindOf } from './job-groups';
import { JobMeasure } from './measure/job-measure';
import { engravePicture } from './raster/engrave-picture';
import { isUpwards, linesPerMillimetre, pictureOf, scanPitch, scanWay } from './raster/picture-of-job';

interface Outline extends LedContour {
  element: JobElement;
  /** Of the plan of all cuts, if it is one. */
  line?: number;
}

/** Writes the moves of a flat job. */
export class JobWriter {
  readonly measure: JobMeasure;
  private readonly writer: GCodeWriter;
  private readonly params: NonNullable<JobManifest['params']>;
  private block: Record<string, unknown> = {};
  private head?: string;
  /** Whole outlines of what is cut through, which make up for the width of their cut. */
  private readonly cuts = new Map<JobElement, PlannedCut[]>();
  private plan?: SheetPlan;
  /** Neighbours may lie in different layers. */
  private readonly heldEdges = new HeldEdges();

  constructor(
    output: TextOutput,
    private readonly folder: string,
    private readonly manifest: JobManifest,
    /** Each pass is drawn once, for those who only want to see the job. */
    private readonly isOnce: boolean,
  ) {
    this.params = manifest.params ?? {};
    this.measure = new JobMeasure(this.params, output);
    this.writer = new GCodeWriter(output, 'XY', this.measure);
  }

  async write(): Promise<void> {
    const { writer, manifest, params } = this;
    const { area, gc } = params;
    const size = area && { size: { w: area.x + area.width, h: area.y + area.height } };
    writer.settings('gc', { ...GCODE_HEADER, ...size, ...gc });
    writer.setHeight(params.height);
    writer.insert(manifest.head);
    const groups = groupElements(manifest.elements, params);
    await this.readCuts(groups);
    for (const group of groups) {
      if (isVector(group[0])) await this.drawOutlines(group);
      else if (isFill(group[0])) await this.drawAreas(group);
      else await this.drawPicture(group[0]);
    }
    writer.insert(manifest.tail);
    writer.end();
  }

  /** Tells machine and viewers what belongs to the moves of an element. */
  private begin(element: JobElement): void {
    const { writer, block: last } = this;
    const own = isVector(element)
      ? { isVector: true }
      : { isVector: false, scanPitch: scanPitch(linesPerMillimetre(element)) };
    this.block = { ...own, ...element.blockConfig };
    // Readers keep what they aren't told anew.
    const dropped = Object.keys(last).filter(key => !(key in this.block));
    const settings = { ...this.block, ...Object.fromEntries(dropped.map(key => [key, null])) };
    if (JSON.stringify(settings) !== JSON.stringify(last)) writer.settings('blockConfig', settings);
    if (element.head !== this.head) writer.insert((this.head = element.head));
    writer.setSpeed(element.speed);
  }

  /** Looks at the job as a whole: a hole may be drawn as an element of its own, with settings and a layer of its own. */
  private async readCuts(groups: JobElement[][]): Promise<void> {
    const cut = groups.flat().filter(isCut);
    const read = async (element: JobElement) =>
      (await this.readShapes(element)).flatMap(({ contours, evenOdd }) =>
        contours.map(contour => ({ contour, evenOdd, element, kerf: element.kerf! })),
      );
    const kinds = new Map(cut.map(element => [element, kindOf(element)]));
    const drawn = (await Promise.all(cut.map(read))).flat();
    const outlines = await joinOutlines(drawn, ({ element }) => kinds.get(element)!);
    this.plan = await SheetPlan.of(outlines.map(({ contour }) => contour));
    const moved = await widenOutlines(outlines, this.plan, this.params.area);
    for (const element of cut) this.cuts.set(element, []);
    outlines.forEach(({ element }, line) =>
      this.cuts.get(element)!.push(...moved[line].map(contour => ({ ...contour, line }))),
    );
  }

  private async drawOutlines(group: JobElement[]): Promise<void> {
    const drawn = (await Promise.all(group.map(this.readOutlines))).flat();
    const outlines = drawn.map((contour, line) => ({ line, ...contour }));
    const plan = isCut(group[0]) ? this.plan! : await SheetPlan.of(drawn);
    const enclosures = findEnclosures(plan, outlines);
    const isAsDrawn = this.params.greedyTsp === false;
    const edges = { cut: new CutEdges(), held: isCut(group[0]) ? this.heldEdges : new HeldEdges() };
    let last: JobElement | undefined;
    for (const outline of orderContours(outlines, { ...this.writer.position, isAsDrawn, enclosures })) {
      if (outline.element !== last) this.begin((last = outline.element));
      this.drawOutline(outline, plan.isAlone(outline.line) ? undefined : edges);
    }
  }

  private readOutlines = async (element: JobElement): Promise<Outline[]> => {
    const contours = this.cuts.get(element) ?? (await this.readContours(element));
    return addLeadIns(contours, this.placed(element.leadIns)).map(contour => ({ ...contour, element }));
  };

  /** `edges`: what was done along those of its neighbours. */
  private drawOutline(outline: Outline, edges?: { cut: CutEdges; held: HeldEdges }): void {
    const { writer } = this;
    const { element, leadIn, points } = outline;
    const power = machinePower(element.power);
    const holdingPower = machinePower(element.breakPointPower ?? 0);
    if (leadIn) drawTrack(writer, { points: [...leadIn, points[0], points[1]] }, { power, passes: 1 });
    const depth = (power * (element.repeat ?? 1)) / element.speed;
    const skipped = (element.common_edge && edges?.cut.take(outline, depth, element.head)) || [];
    // What isn't to be held itself is meant to come loose.
    const held = (element.enableBreakPoint && edges?.held.along(outline)) || [];
    const track = divide(outline, skipped, [...held, ...holdingPoints(outline, element, skipped)]);
    edges?.held.note(track);
    drawTrack(writer, track, { power, holdingPower, passes: this.passesOf(element) });
  }

  private async drawAreas(group: JobElement[]): Promise<void> {
    const { writer, params } = this;
    const element = group[0];
    const read = async (part: JobElement) => (await this.readShapes(part)).map(shape => ({ ...shape, element: part }));
    const drawings = await Promise.all(group.map(read));
    const way = scanWay(element, params);
    const power = machinePower(element.power);
    for (const areas of joinFills(drawings, element.fillPlanning, 2 * way.overscan, writer.position)) {
      this.begin(areas[0].element);
      for (let pass = 0; pass < this.passesOf(element); pass++) {
        const scan = new ScanLinePlotter(writer, way);
        for (const line of fillShapes(areas, linesPerMillimetre(element), power, isUpwards(element, params)))
          scan.draw(line);
      }
    }
  }

  private async drawPicture(element: JobElement): Promise<void> {
    this.begin(element);
    const picture = pictureOf(element, this.params, this.folder);
    for (let pass = 0; pass < this.passesOf(element); pass++) await engravePicture(this.writer, picture);
  }

  private passesOf({ repeat }: JobElement): number {
    return this.isOnce ? 1 : Math.max(1, Math.round(repeat ?? 1));
  }

  /** Where the whole job has been moved to. */
  private placed(lines: number[][] = []): number[][] {
    const { x = 0, y = 0 } = this.params.offset ?? {};
    return lines.map(line => line.map((value, at) => value + (at % 2 ? y : x)));
  }

  private readShapes({ filename }: JobElement): Promise<SvgShape[]> {
    return readDrawing(join(this.folder, filename), this.params.offset);
  }

  private readContours = async (element: JobElement): Promise<Contour[]> =>
    (await this.readShapes(element)).flatMap(shape => shape.contours);
}
