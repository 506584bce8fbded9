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
import type { JobBounds, JobElement, JobManifest, JobResult } from '@/protocol/job-manifest';

export type ModuleCall = (name: string, record: object) => Promise<unknown>;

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
    if (part.head !== parts[at - 1]?.head) yield wholeLines(part.head);
    yield* createReadStream(part.file, { highWaterMark: 1 << 20 });
  }
  yield wholeLines(tail);
  if (!tail?.includes('# END')) yield '# END\n';
}

/** Runs the module over each element of a curved job and joins what it wrote. */
export const generateCurvedJob = async (
  call: ModuleCall,
  { inputDir, outputFile, manifestName }: { inputDir: string; outputFile: string; manifestName?: string },
  isCylinder: boolean,
): Promise<JobResult> => {
  const temporary: string[] = [];
  try {
    await rm(outputFile, { force: true });
    const text = await readFile(join(inputDir, manifestName || 'manifest.json'), 'utf8');
    const manifest = JSON.parse(text) as JobManifest;
    const { params = {} } = manifest;
    const offset = { x: 0, y: 0, ...params.offset };
    const workpiece = await readWorkpiece(inputDir, params, isCylinder);
    const prefix = isCylinder ? 'GenCylSurface' : 'GenSurface';

    const { acceleration, travelSpeed, area } = params;
    const drive = { acceleration, travelSpeed };
    const measure = new RunsMeasure();
    let start: Place | undefined;
    const run = async (name: string, record: object) => {
      const result = (await call(name, { ...record, drive, start, area })) as
        (Partial<JobResult> & { end?: Place }) | undefined;
      start = result?.end;
      if (result?.code) throw new Error(result.msg ?? `${name} failed with code ${result.code}.`);
      measure.add(result ?? {});
    };
    const writeElement = async (element: JobElement) => {
      const source = join(inputDir, element.filename);
      const gcodePath = `${source}.txt`;
      temporary.push(gcodePath);
      await rm(gcodePath, { force: true });
      const { power: S, speed: F, repeat: N = 1 } = element;
      const common = { ...workpiece, S, F, N, MX_Z: params.z_max, gcodePath };
      if (isVector(element)) {
        // Moved in a copy: a second run of the job must not move the drawing again.
        const svgFilename = `${source}.moved.svg`;
        temporary.push(svgFilename);
        await writeFile(svgFilename, moveSvg(await readFile(source, 'utf8'), offset.x, offset.y));
        await run(`${prefix}PathGCodeSync`, { ...common, svgFilename });
      } else {
        const { file, x, y, width, height, overscan, ...scan } = pictureOf(element, params, inputDir);
        await run(`${prefix}ImageGCodeSync`, {
          ...common,
          imageFilename: file,
          rectX: x,
          rectY: y,
          rectW: width,
          rectH: height,
          linesPerCM: scan.linesPerMillimetre * 10,
          ExtMM: overscan,
          scan,
        });
      }
      return gcodePath;
    };

    const parts: Part[] = [];
    await withPicturesOfAreas(inputDir, manifest, async elements => {
      for (const element of elements) parts.push({ head: element.head, file: await writeElement(element) });
    });
    const measured = measure.check(area, isCylinder);
    const part = `${outputFile}.part`;
    temporary.push(part);
    await pipeline(Readable.from(joinParts(manifest, parts)), createWriteStream(part));
    await rename(part, outputFile);
    return { code: 0, gcode: outputFile, msg: 'success', ...measured };
  } catch (error) {
    return failure(error);
  } finally {
    await Promise.all(temporary.map(file => rm(file, { force: true }).catch(() => {})));
  }
};
