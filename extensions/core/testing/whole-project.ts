import { host } from '@/project/testing/fake-host';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { MessageChannel, MessagePort } from 'node:worker_threads';
import { vi } from 'vitest';
import * as compute from '@/compute';
import { nestParts } from '@/compute/nesting/nest-parts';
import { createMethods } from '@/compute/worker-methods';
import { BatchTemplateService } from '@/library/batch/batch-template-service';
import { addFeature } from '@/project/feature';
import { fontManager } from '@/project/fonts';
import { neighbours } from '@/project/neighbours';
import { startFake, type Handlers } from '@/workers/fake-worker.test-helper';
import * as outline from '@/workers/outline';
import { combineChunk, combinePaths } from '@/workers/path-boolean';
import { combinedPath } from '@/workers/path-groups';
import * as clipping from '@/workers/polygon-clipping';
import { findPath, imageDataToBitmap } from '@/workers/colour-trace';
import { simplifyPath } from '@/workers/simplify-path';
import { fontsOfPackages } from '../../../tests/helpers/fonts-of-packages';
import { loadPathKitForTests } from '../../../tests/helpers/load-path-kit';
import { givePixels } from '../../../tests/helpers/give-pixels';
import { fromAddress, toFile, toPng, type Pixels } from '../../../tests/helpers/png';
import { readOwnDrawings } from '../../../tests/helpers/read-own-drawings';
import type { Film } from './printed-as-shown';
import { openProjectWithMachines } from './project-with-machines';

/** What page workers do, by the names of their files. */
const WORKERS: Record<string, Handlers> = {
  'sk-path-bool': { boolOp: combineChunk },
  'sk-path': { boolOp: combinePaths },
  outline,
  clipper: clipping,
  'path-simplify': { simplifyPath },
  potrace: { imageDataToBitmap, findPath },
  'svg-path-combined': { combinedPath },
  picture: { encode: ({ picture }: { picture: Pixels }) => toFile(picture) },
};

let fontList: unknown;
/** By copy, the element of the template: a row's piece is there only while its job is written. */
const copies = new Map<string, string>();

function followCopies(): void {
  const withRow = BatchTemplateService.withRow.bind(BatchTemplateService);
  vi.spyOn(BatchTemplateService, 'withRow').mockImplementation((row, use) =>
    withRow(row, (canvas, ids) => {
      for (const { id, sourceId } of canvas.getInteractiveElements({ ids })) copies.set(id, sourceId!);
      return use(canvas, ids);
    }),
  );
}

/** Of a print, a millimetre. Fewer than there are show as much. */
const PIXELS = 4;
export const PROJECT_FILE = '/home/plan.kvx';

/** Fonts, path library, workers and pixels, as a page has them. Once for a file of tests. */
export async function furnishPage(): Promise<void> {
  for (const name of ['log', 'warn', 'debug', 'info', 'error'] as const)
    vi.spyOn(console, name).mockImplementation(() => {});
  await loadPathKitForTests();
  fontList = await fontsOfPackages().getGroupedFontList();
  host.answer = event => (event === 'GetFontList' ? fontList : undefined);
  await fontManager().getGroupedFontList();
  vi.stubGlobal('MessageChannel', MessageChannel);
  vi.stubGlobal('MessagePort', MessagePort);
  vi.stubGlobal(
    'Worker',
    class {
      constructor(address: URL) {
        const name = /([\w-]+)-worker/.exec(address.href)![1];
        if (!WORKERS[name]) throw new Error(`There is no ${name} here.`);
        return startFake(WORKERS[name])();
      }
    },
  );
  followCopies();
  givePixels();
  readOwnDrawings();
}

export type WholeProject = Awaited<ReturnType<typeof openWholeProject>>;

/** A project in which everything works but what is drawn on the screen and what is sent to a machine. */
export async function openWholeProject(...given: Parameters<typeof openProjectWithMachines>) {
  const project = await openProjectWithMachines(...given);
  const { answer } = host;
  host.answer = (event, data) =>
    event === 'GetFontList' ? fontList : event === 'saveDialog' ? PROJECT_FILE : answer(event, data);
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  const methods = createMethods({ ...compute });
  vi.stubGlobal('kvq', {
    execFxAlgorithmAction: async (_mode: number, request: object) =>
      JSON.parse(JSON.stringify(await nestParts(JSON.parse(JSON.stringify(request))))),
    killSomeWorker: async () => {},
  });

  const root = mkdtempSync(join(tmpdir(), 'loomwork-pairs-'));
  const task = { gcodeRoot: 'job/', gcode: 'job/job.gc', border: 'job/border.gc', preview: '', preparing: {} };
  /** Addresses of what a printer gets. */
  const pictures: Record<string, string> = {};
  const deviceContext = {
    appDataPath: root,
    fileHelper: {
      exactWriteFile: async (path: string, text: string) => writeFileSync(join(root, path), text),
      writeData: async (path: string, data: Uint8ClampedArray | string, size: { width: number; height: number }) =>
        typeof data === 'string'
          ? void (pictures[basename(path, '.png')] = data)
          : writeFileSync(join(root, path), toPng({ data, ...size })),
    },
    fs: {
      ensureDir: async (path: string) => mkdirSync(path, { recursive: true }),
      emptyDirSync: (path: string) => {
        rmSync(path, { recursive: true });
        mkdirSync(path);
      },
      isExists: () => false,
    },
    kvq: {
      killSomeWorker: async () => {},
      activeGcodeGenerate: () => {},
      genGCode: (request: { inputDir: string; outputFile: string }) =>
        methods.genGCode({
          ...request,
          inputDir: join(root, request.inputDir),
          outputFile: join(root, request.outputFile),
        }),
    },
  };

  /** A press of "Process", up to the file that goes to the machine, and what the user is told meanwhile. */
  async function make(): Promise<{ gcode: string; refusal?: string; told: string; film?: Film }> {
    let told = '';
    const ext = neighbours.device.ext!;
    const { contexts } = ext as unknown as { contexts: { appContext: object; deviceContext: object } };
    Object.assign(contexts.deviceContext, deviceContext);
    Object.assign(contexts.appContext, {
      canvasId: project.editor.currentId,
      batchTemplateService: BatchTemplateService,
      showMessage: (message: object) => (told += JSON.stringify(message)),
      utils: { taskManager: { tempTask: task, getTask: () => task } },
    });
    try {
      if (neighbours.device.isTjDevice) {
        const canvas = project.editor.canvas!;
        const { width, height } = canvas.getDisplaysBounds(canvas.getInteractiveElements({ excludeHidden: true }));
        canvas.contextInfo = { bitmapMaxSize: PIXELS * Math.max(width, height) };
      }
      await ext.parseData({ isWalkBorder: false });
      if (neighbours.device.isTjDevice) {
        const [colours, white] = [pictures.colour, pictures.white].map(address => fromAddress(address)!);
        const { left: x, top: y, width, height } = ext.dataParser!.boundingRect!;
        return { gcode: pictures.colour + pictures.white, told, film: { colours, white, x, y, width, height } };
      }
      const result = await ext.gcodeBuilder.processGcode({ isExportGcode: false });
      if (result.code) return { gcode: '', refusal: 'msg' in result ? String(result.msg) : 'refused', told };
      const gcode = readFileSync(join(root, task.gcode), 'utf8').replace(/[\w-]{10,}/g, id => copies.get(id) ?? id);
      return { gcode, told };
    } catch (error) {
      return { gcode: '', refusal: String(error), told };
    }
  }
  return { ...project, make, close: () => (project.close(), rmSync(root, { recursive: true })) };
}
