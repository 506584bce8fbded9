import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import * as kvq from '@/compute';
import { createMethods } from '@/compute/worker-methods';
import type { FramingSettings, JobElement, JobManifest, JobParams, JobResult } from '@/protocol/job-manifest';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { GcodePlanner } from '../../../simulator/machine/gcode-planner';
import { writeJobFolder, type JobSource } from '../job-folder';
import { laserType } from '../laser-settings';
import type { Burn } from './burnt-picture';

const { VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING } = PROCESSING_TYPE;

/** Places of the head in the drawing, and what it did on its way there. */
export interface Step extends Burn {
  z: number;
  power: number;
  /** Over the workpiece, in mm/s. */
  speed: number;
  length: number;
}

export interface Workpiece {
  params: JobParams;
  files: Record<string, unknown>;
  funcName?: string;
  diameter?: number;
  leadInsOf?: JobSource['leadInsOf'];
  heightAt(x: number, y: number): number;
}

export const FLAT: Workpiece = { params: { height: 0 }, files: {}, heightAt: () => 0 };
/** Where the job before has left the head. */
const LEFT_AT = 6;

/** The way of a machine that is given this file. `clock` tells when which part of the lines is done. */
const follow = (file: string, { diameter }: Workpiece) => {
  const planner = new GcodePlanner(MACHINE_LIMITS.Marlo);
  planner.stand(0, 0, LEFT_AT);
  const lines = readFileSync(file, 'utf8').split('\n');
  let feed = 0;
  const feeds = lines.map(line => (feed = Number(/F(\d+)/.exec(line.replace(/^#.*/, ''))?.[1] ?? feed)));
  const moves = [...lines.flatMap(line => planner.read(line)), ...planner.flush()];
  const turn = diameter ? (Math.PI * diameter) / 360 : 1;
  let from = { x: 0, y: 0, z: LEFT_AT };
  const steps = moves.map(({ x, y, z, power, line }): Step => {
    const own = Math.hypot(x - from.x, y - from.y, z - from.z);
    const length = Math.hypot(x - from.x, (y - from.y) * turn, z - from.z);
    const speed = (feeds[line - 1] / 60) * (length / own);
    const step = { fromX: from.x, fromY: from.y * turn, x, y: y * turn, z, power, speed, length };
    from = { x, y, z };
    return step;
  });
  let seconds = 0;
  const clock = moves.flatMap((move, at) => {
    const before = moves[at - 1]?.line ?? 0;
    const half = { progress: (before + move.line) / 2 / lines.length, seconds: seconds + move.seconds / 2 };
    return [half, { progress: move.line / lines.length, seconds: (seconds += move.seconds) }];
  });
  return { steps, clock, seconds };
};

interface Photo {
  element: Partial<JobElement>;
  png: Buffer;
}

/** A canvas without a page has no pictures. */
function addPhoto(folder: string, { element, png }: Photo): void {
  const manifest = join(folder, 'manifest.json');
  const job = JSON.parse(readFileSync(manifest, 'utf8')) as JobManifest;
  writeFileSync(manifest, JSON.stringify({ ...job, elements: [...job.elements, element] }));
  writeFileSync(join(folder, 'photo.png'), png);
}

interface JobOptions {
  workpiece?: Workpiece;
  framing?: FramingSettings;
  photo?: Photo;
  mode?: string;
}

/** Writes these elements' job and its framing as a machine's page does, computes both and follows the machine. */
export const writeJob = async (
  canvas: QCanvas,
  records: Record<string, object>,
  { workpiece = FLAT, framing = {}, photo, mode = PROCESSING_MODE.LASER_PLANE }: JobOptions = {},
) => {
  const root = mkdtempSync(join(tmpdir(), 'loomwork-piece-'));
  const fileHelper = { exactWriteFile: async (path: string, text: string) => writeFileSync(join(root, path), text) };
  const fs = { ensureDir: async (path: string) => mkdirSync(path, { recursive: true }), emptyDirSync: () => {} };
  const { area, acceleration, travelSpeed } = MACHINE_LIMITS.Marlo;
  const source = {
    contexts: { deviceContext: { fileHelper, fs, appDataPath: root } },
    canvas,
    records,
    processingModeData: { mode },
    layerOrder: [],
    types: ([VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, VECTOR_CUTTING] as const).map(type => laserType(type, [])),
    folder: 'job/',
    leadInsOf: workpiece.leadInsOf,
  };
  const params = {
    area: { x: 0, y: 0, ...area },
    acceleration,
    travelSpeed: travelSpeed * 60,
    framing,
    ...workpiece.params,
  };
  await writeJobFolder(source as never, { params }, false);
  const inputDir = join(root, 'job');
  for (const [name, content] of Object.entries(workpiece.files))
    writeFileSync(join(inputDir, name), JSON.stringify(content));
  if (photo) addPhoto(inputDir, photo);

  const run = async (name: string, funcName?: string) => {
    const outputFile = join(root, name);
    const result = (await createMethods({ ...kvq }).genGCode({ inputDir, outputFile, funcName })) as JobResult;
    if (result.msg !== 'success') throw new Error(result.msg);
    return { result, ...follow(outputFile, workpiece) };
  };
  return { job: await run('job.gc', workpiece.funcName), framing: await run('framing.gc', 'genFramingSync') };
};
