import { loadPathKitOnPage } from '@/geometry/load-path-kit';
import { DISPLAY_VIEW_TYPE } from '@/canvas/enums';
import '@/canvas/formats/svg-import/load-svg';
import { ColorUtil } from '@/canvas/model/svg-import';
import { CanvasRenderer } from '@/canvas/scene/pixi';
import { openCanvas } from '@/canvas/tools/testing/open-canvas';
import { loadFileToEditorRes } from '@/io/import/load-file';
import { readSheet } from '@/library/batch/files/read-sheet';
import { readFileToJson } from '@/platform/files/read-file';
import { checkCanvases } from '@/project/document/check-canvases';
import type { ProjectDocument } from '@/project/document/project-document';

ColorUtil.convertFillColor = fill => fill;

const { canvas } = openCanvas({ renderer: await CanvasRenderer.create({ resolution: 1 }) });
canvas.configManager.displayConfig = { viewType: DISPLAY_VIEW_TYPE.PRINT, enableShowFill: true };

async function readProject(file: File): Promise<string> {
  const { canvas: canvases } = checkCanvases(await readFileToJson<ProjectDocument>(file));
  for (const record of canvases) canvas.importCanvasProjectJSON(record);
  return `${canvases.length} canvases`;
}

async function readTable(file: File, ending: string): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  return `${(await readSheet({ bytes, ending, names: ['Name'], locale: 'en-US' })).length} rows`;
}

async function readDrawing(file: File): Promise<string> {
  const { name, data } = await loadFileToEditorRes(file);
  if (!data) return 'refused';
  const records = await canvas.loadResToViewport(name, data);
  const omitted = 'omitted' in data ? [...(data.omitted?.keys() ?? [])] : [];
  return [`${records.length} elements`, ...omitted].join(', without ');
}

/** What a person gets to see or to hear of a file, and for how many milliseconds the page was silent meanwhile. */
async function readStrangeFile({ name, content }: { name: string; content: string }) {
  const file = new File([Uint8Array.from(atob(content), character => character.charCodeAt(0))], name);
  const ending = name.split('.').at(-1)!;
  let last = performance.now();
  let silence = 0;
  const listen = () => {
    const now = performance.now();
    silence = Math.max(silence, now - last);
    last = now;
  };
  const clock = setInterval(listen, 20);
  canvas.removeElements('all', false);
  const read = ending === 'kvx' ? readProject : /^(csv|xlsx?)$/.test(ending) ? readTable : readDrawing;
  const result = await read(file, ending).catch((error: unknown) => `refused: ${String(error)}`);
  await new Promise(requestAnimationFrame);
  listen();
  clearInterval(clock);
  // eslint-disable-next-line guard-for-in
  for (const name in {}) throw new Error(`${file.name} gives every object "${name}".`);
  return { result, silence: Math.round(silence) };
}

const tools = { readStrangeFile };
export type ReaderTools = typeof tools;

await loadPathKitOnPage();
Object.assign(window, tools, { isReady: true });
