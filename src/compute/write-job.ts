import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DEFAULT_DPI, type JobElement, type JobManifest } from '@/protocol/job-manifest';
import { BITMAP_SCAN_MODE, SCAN_DIRECTION } from '@/protocol/processing';
import { drawTrack } from './gcode/draw-track';
import { GCODE_HEADER, GCodeWriter, machinePower } from './gcode/gcode-writer';
import { runUpFor, ScanLinePlotter, type ScanWay } from './gcode/scan-lines';
import type { TextOutput } from './gcode/text-output';
import { CutEdges } from './geometry/common-edges';
import { fillShapes } from './geometry/fill-shapes';
import { holdingPoints } from './geometry/holding-points';
import { joinFills } from './geometry/join-fills';
import { addLeadIns } from './geometry/lead-ins';
import { orderContours } from './geometry/order-contours';
import { readSvg, type SvgShape } from './geometry/read-svg';
import { divide } from './geometry/stretches';
import { groupElements, isVector } from './job-groups';
import { JobMeasure } from './measure/job-measure';
import { engravePicture } from './raster/engrave-picture';

/** Writes the moves of a flat job. */
export class JobWriter {
  readonly measure: JobMeasure;
  private readonly writer: GCodeWriter;
  private readonly params: NonNullable<JobManifest['params']>;
  private block: Record<string, unknown> = {};
  private head?: string;

  constructor(
    output: TextOutput,
    private readonly folder: string,
    private readonly manifest: JobManifest,
    /** Each pass is drawn once, for those who only want to see the job. */
    private readonly isOnce: boolean,
  ) {
    this.params = manifest.params ?? {};
    this.measure = new JobMeasure(this.params);
    this.writer = new GCodeWriter(output, 'XY', this.measure);
  }

  async write(): Promise<void> {
    const { writer, manifest, params } = this;
    const { area, gc } = params;
    const size = area && { size: { w: area.x + area.width, h: area.y + area.height } };
    writer.settings('gc', { ...GCODE_HEADER, ...size, ...gc });
    writer.insert(manifest.head);
    for (const group of groupElements(manifest.elements)) {
      if (isVector(group[0]!)) await this.drawOutlines(group);
      else if (group[0]!.type === 'Fill') await this.drawAreas(group);
      else await this.drawPicture(group[0]!);
    }
    writer.insert(manifest.tail);
    writer.end();
  }

  /** Tells machine and viewers what belongs to the moves of an element. */
  private begin(element: JobElement): void {
    const { writer, block: last } = this;
    const own = isVector(element) ? { isVector: true } : { isVector: false, scanPitch: scanPitch(element) };
    this.block = { ...own, ...element.blockConfig };
    // Readers keep what they aren't told anew.
    const dropped = Object.keys(last).filter(key => !(key in this.block));
    const settings = { ...this.block, ...Object.fromEntries(dropped.map(key => [key, null])) };
    if (JSON.stringify(settings) !== JSON.stringify(last)) writer.settings('blockConfig', settings);
    if (element.head !== this.head) writer.insert((this.head = element.head));
    writer.setSpeed(element.speed);
  }

  private async drawOutlines(group: JobElement[]): Promise<void> {
    const { writer, params } = this;
    const shapes = await this.readShapes(group);
    const outlines = group.flatMap(element => {
      const contours = shapes.flatMap(shape => (shape.element === element ? shape.contours : []));
      return addLeadIns(contours, this.placed(element.leadIns)).map(contour => ({ ...contour, element }));
    });
    const { x, y } = writer.position;
    const cutEdges = new CutEdges();
    let last: JobElement | undefined;
    for (const outline of await orderContours(outlines, { x, y, isAsDrawn: params.greedyTsp === false })) {
      const { element } = outline;
      if (element !== last) this.begin((last = element));
      const power = machinePower(element.power);
      const holdingPower = machinePower(element.breakPointPower ?? 0);
      const { leadIn, points } = outline;
      if (leadIn) drawTrack(writer, { points: [...leadIn, points[0]!, points[1]!] }, { power, passes: 1 });
      const track = divide(outline, element.common_edge ? cutEdges.take(outline) : [], holdingPoints(outline, element));
      drawTrack(writer, track, { power, holdingPower, passes: this.passesOf(element) });
    }
  }

  private async drawAreas(group: JobElement[]): Promise<void> {
    const { writer } = this;
    const element = group[0]!;
    this.begin(element);
    const shapes = await this.readShapes(group);
    const way = this.scanWay(element);
    const power = machinePower(element.power);
    const isUpwards = this.isUpwards(element);
    for (const areas of joinFills(shapes, element.fillPlanning, 2 * way.overscan, writer.position)) {
      for (let pass = 0; pass < this.passesOf(element); pass++) {
        const scan = new ScanLinePlotter(writer, way);
        for (const line of fillShapes(areas, linesPerMillimetre(element), power, isUpwards)) scan.draw(line);
      }
    }
  }

  private async drawPicture(element: JobElement): Promise<void> {
    this.begin(element);
    const { offset } = this.params;
    const [lightest, black] = element.powerMinMaxRange ?? [0, element.power];
    for (let pass = 0; pass < this.passesOf(element); pass++) {
      await engravePicture(this.writer, {
        ...this.scanWay(element),
        file: join(this.folder, element.filename),
        x: (element.x ?? 0) + (offset?.x ?? 0),
        y: (element.y ?? 0) + (offset?.y ?? 0),
        width: element.cWidth ?? 0,
        height: element.cHeight ?? 0,
        linesPerMillimetre: linesPerMillimetre(element),
        isUpwards: this.isUpwards(element),
        lightest,
        power: black,
      });
    }
  }

  private passesOf({ repeat }: JobElement): number {
    return this.isOnce ? 1 : Math.max(1, Math.round(repeat ?? 1));
  }

  private isUpwards({ scanDirection = this.params.scanDirection }: JobElement): boolean {
    return scanDirection === SCAN_DIRECTION.BOTTOM_TO_TOP;
  }

  private scanWay({ speed, overDist, bitmapScanMode = this.params.bitmapScanMode }: JobElement): ScanWay {
    const { area, acceleration } = this.params;
    return {
      overscan: overDist ?? runUpFor(speed, acceleration),
      left: area?.x,
      right: area && area.x + area.width,
      isOneWay: bitmapScanMode === BITMAP_SCAN_MODE.ONE_WAY,
    };
  }

  /** Where the whole job has been moved to. */
  private placed(lines: number[][] = []): number[][] {
    const { x = 0, y = 0 } = this.params.offset ?? {};
    return lines.map(line => line.map((value, at) => value + (at % 2 ? y : x)));
  }

  private async readShapes(group: JobElement[]): Promise<(SvgShape & { element: JobElement })[]> {
    const { x = 0, y = 0 } = this.params.offset ?? {};
    const read = async (element: JobElement) => {
      const shapes = readSvg(await readFile(join(this.folder, element.filename), 'utf8'));
      for (const { points } of shapes.flatMap(shape => shape.contours)) {
        for (let at = 0; at < points.length; at += 2) {
          points[at]! += x;
          points[at + 1]! += y;
        }
      }
      return shapes.map(shape => ({ ...shape, element }));
    };
    return (await Promise.all(group.map(read))).flat();
  }
}

const linesPerMillimetre = ({ dpi = [] }: JobElement) => (dpi[0] || DEFAULT_DPI) / 25.4;
/** Tells viewers how far scan lines are apart, in millimetres. */
const scanPitch = (element: JobElement) => Number((1 / linesPerMillimetre(element)).toFixed(4));
