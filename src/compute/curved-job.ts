/*
 * Turns a curved job's manifest into one G-code file by having an external module write each
 * element and then joining the pieces. ElementWriter prepares an element's drawing or picture,
 * calls the module and returns the file it wrote, while RunsMeasure adds up the lines, time and
 * bounds that the runs report. The elements must run one after the other, because each starts
 * where the one before has left the head. The sums are checked against the area before the pieces
 * are joined between the manifest's head and tail. Temporary files are removed whether the job
 * succeeds or fails.
 */
import { createReadStream, createWriteStream } from 'node:fs';
import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { readWorkpiece } from './curved-elements';
import type { Place } from './gcode/projection';
import { moveSvg } from './geometry/move-svg';
import { isVector } from './job-groups';
import { BurntArea } from './measure/burnt-area';
import { Pace } from './measure/pace';
import { checkBounds, failure } from './measure/refusal';
import { pictureOf } from './raster/picture-of-job';
import { withPicturesOfAreas } from './raster/pictures-of-areas';
import type { JobBounds, JobElement, JobManifest, JobParams, JobResult } from '@/protocol/job-manifest';

export type ModuleCall = (name: string, record: object) => Promise<unknown>;

/**
 * Text from the manifest must end its last line, or the next piece would go on in it: G90 gets a
 * line break, while undefined and empty text add nothing.
 */
const wholeLines = (text: string | undefined) => (!text || text.endsWith('\n') ? (text ?? '') : `${text}\n`);

/** What is known of the whole job after the module's runs. */
class RunsMeasure {
  private readonly burnt = new BurntArea();
  private readonly marks = new Pace();
  private lines = 0;
  /** Another module may tell nothing but that it has written: then nobody knows it. */
  private duration: number | undefined = 0;

  add({ pace = [], duration, bounds }: Partial<JobResult>): void {
    const before = this.duration;
    for (let at = 0; at < pace.length; at += 2) this.marks.note(this.lines + pace[at], (before ?? 0) + pace[at + 1]);
    this.lines += pace.at(-2) ?? 0;
    // One run without a duration leaves the sum unknown for good; later runs can't bring it back.
    this.duration = before === undefined || duration === undefined ? undefined : before + duration;
    if (bounds) this.burnt.add(bounds.x, bounds.y, bounds.x + bounds.width, bounds.y + bounds.height);
  }

  /** Throws when the job leaves the area. */
  check(area: JobBounds | undefined, isCylinder: boolean): Partial<JobResult> {
    const { duration } = this;
    if (duration === undefined) return {};
    const bounds = checkBounds(this.burnt.bounds, area, isCylinder);
    return { bounds, duration, pace: this.marks.until(this.lines, duration) };
  }
}

interface Part {
  head?: string;
  file: string;
}

/** The job's text. Elements that follow each other under the same head share it. */
async function* joinParts({ head, tail }: JobManifest, parts: readonly Part[]): AsyncGenerator<string | Buffer> {
  yield wholeLines(head);
  for (const [at, part] of parts.entries()) {
    // Heads A, A, B give A once, then B; A, none, A gives A twice, since only the part just before
    // is compared.
    if (part.head !== parts[at - 1]?.head) yield wholeLines(part.head);
    yield* createReadStream(part.file, { highWaterMark: 1 << 20 });
  }
  yield wholeLines(tail);
  if (!tail?.includes('# END')) yield '# END\n';
}

/** Files that are only there while a job is computed. */
class TemporaryFiles {
  private readonly files: string[] = [];

  /**
   * Files are noted before they are written, so that remove also finds them after a failure
   * halfway; with force, those never written do no harm.
   */
  add(file: string): string {
    this.files.push(file);
    return file;
  }

  async remove(): Promise<void> {
    await Promise.all(this.files.map(file => rm(file, { force: true }).catch(() => {})));
  }
}

/** Has the module write one element after the other. */
class ElementWriter {
  readonly measure = new RunsMeasure();
  /** Where the element before has left the head. */
  private start?: Place;

  constructor(
    private readonly call: ModuleCall,
    private readonly job: { folder: string; params: JobParams; isCylinder: boolean; workpiece: object },
    private readonly files: TemporaryFiles,
  ) {}

  /** Gives the file with its G-code. */
  async write(element: JobElement): Promise<string> {
    const { params, workpiece } = this.job;
    const gcodePath = this.files.add(`${this.fileOf(element)}.txt`);
    // What an earlier run left here must not end up in this job.
    await rm(gcodePath, { force: true });
    const { power: S, speed: F, repeat: N = 1 } = element;
    const common = { ...workpiece, S, F, N, MX_Z: params.z_max, gcodePath };
    if (isVector(element)) await this.run('PathGCodeSync', { ...common, svgFilename: await this.moveDrawing(element) });
    else await this.run('ImageGCodeSync', { ...common, ...this.describePicture(element) });
    return gcodePath;
  }

  private fileOf({ filename }: JobElement): string {
    return join(this.job.folder, filename);
  }

  /** In a copy: a second run of the job must not move the drawing again. */
  private async moveDrawing(element: JobElement): Promise<string> {
    const { x = 0, y = 0 } = this.job.params.offset ?? {};
    const source = this.fileOf(element);
    const moved = this.files.add(`${source}.moved.svg`);
    await writeFile(moved, moveSvg(await readFile(source, 'utf8'), x, y));
    return moved;
  }

  private describePicture(element: JobElement) {
    const { file, x, y, width, height, overscan, ...scan } = pictureOf(element, this.job.params, this.job.folder);
    const place = { rectX: x, rectY: y, rectW: width, rectH: height };
    // The module counts lines per centimetre: 10 a millimetre become 100.
    return { ...place, imageFilename: file, linesPerCM: scan.linesPerMillimetre * 10, ExtMM: overscan, scan };
  }

  private async run(kind: 'PathGCodeSync' | 'ImageGCodeSync', record: object): Promise<void> {
    const name = (this.job.isCylinder ? 'GenCylSurface' : 'GenSurface') + kind;
    const { acceleration, travelSpeed, area } = this.job.params;
    const drive = { acceleration, travelSpeed };
    const answer = await this.call(name, { ...record, drive, start: this.start, area });
    const result = answer as (Partial<JobResult> & { end?: Place }) | undefined;
    // Kept for the next call; when the module tells no end, the next element gets no start either.
    this.start = result?.end;
    // A failed run throws before it is measured; a missing code counts as success, like 0.
    if (result?.code) throw new Error(result.msg ?? `${name} failed with code ${result.code}.`);
    this.measure.add(result ?? {});
  }
}

/** Runs the module over each element of a curved job and joins what it wrote. */
export const generateCurvedJob = async (
  call: ModuleCall,
  { inputDir, outputFile, manifestName }: { inputDir: string; outputFile: string; manifestName?: string },
  isCylinder: boolean,
): Promise<JobResult> => {
  const files = new TemporaryFiles();
  try {
    // Gone first, so that a job that fails leaves no older G-code under this name.
    await rm(outputFile, { force: true });
    const text = await readFile(join(inputDir, manifestName || 'manifest.json'), 'utf8');
    const manifest = JSON.parse(text) as JobManifest;
    const { params = {} } = manifest;
    const workpiece = await readWorkpiece(inputDir, params, isCylinder);
    const writer = new ElementWriter(call, { folder: inputDir, params, isCylinder, workpiece }, files);
    const parts: Part[] = [];
    await withPicturesOfAreas(inputDir, manifest, async elements => {
      for (const element of elements) parts.push({ head: element.head, file: await writer.write(element) });
    });
    const measured = writer.measure.check(params.area, isCylinder);
    // Written under another name and renamed when complete, so that nobody finds half a job at
    // outputFile. After the rename there is nothing left here for remove to delete.
    const part = files.add(`${outputFile}.part`);
    await pipeline(Readable.from(joinParts(manifest, parts)), createWriteStream(part));
    await rename(part, outputFile);
    return { code: 0, gcode: outputFile, msg: 'success', ...measured };
  } catch (error) {
    return failure(error);
  } finally {
    await files.remove();
  }
};
