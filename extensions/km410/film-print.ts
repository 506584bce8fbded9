import type { Contexts } from '@/devices/extension/contexts';
import type { RectangleLike } from '@/geometry/rectangle';
import type { Values } from '@/project/device-extension';
import { MACHINE_LIMITS } from '@/protocol/machine-commands';
import { JobRefused } from '../core/job-folder';

/** Pixels a millimetre: 300 dpi. */
const RESOLUTION = 12;
/** Millimetres. A picture that was fitted to the film may reach beyond it by less than a number can tell. */
const ROUNDING = 0.01;
/** Below the print's folder. */
const OUTPUT = 'print/';

/** The nearest start at which a length fits into the room, if it does. */
const bringWithin = (start: number, length: number, room: number) => Math.max(0, Math.min(start, room - length));

/** Pictures of the colours and of the white ink below them, in a folder of the data folder. */
export interface FilmPrint {
  folder: string;
  /** On the film, in millimetres. */
  place: RectangleLike;
  values: Values;
}

/**
 * Draws what the canvas has on the film, all unless told; with `canMove` it is brought onto the film first. The `drawing`
 * is for the screen, and looks as it will be read.
 */
export async function drawPrint(
  { appContext, deviceContext }: Contexts,
  folder: string,
  values: Values,
  { ids, canMove = false }: { ids?: string[]; canMove?: boolean },
): Promise<{ print: FilmPrint; drawing: HTMLCanvasElement }> {
  const { fileHelper, fs, kvq, appDataPath } = deviceContext;
  const canvas = appContext.editorStore.canvas!;
  const image = await canvas.exportPrintImg({
    query: canvas.getInteractiveElements({ ids, excludeHidden: true }).map(({ id }) => id),
    objShot: { scaleNum: RESOLUTION, isLarge: true },
    // The film is pressed on face down.
    mirrorFlip: 'x',
    binaryImg: { enabled: true, ...(values.whiteInkLayer !== 'fill' && { bitmapAreaType: 'spot-W1' }) },
  });
  if (!image?.binaryCanvas) throw new JobRefused('ext.nothing_to_process');
  const { width, height } = image;
  const { frameWidth, frameHeight } = values;
  const x = canMove ? bringWithin(image.x, width, frameWidth) : image.x;
  const y = canMove ? bringWithin(image.y, height, frameHeight) : image.y;
  const beyond = Math.max(-x, -y, x + width - frameWidth, y + height - frameHeight);
  if (beyond > ROUNDING) throw new JobRefused('v2_2.objects_outside_processing');
  const root = `${appDataPath}/${folder}`;
  // One that was left may still be built of what is written anew here.
  await kvq.killSomeWorker([folder + OUTPUT]);
  await fs.ensureDir(root);
  fs.emptyDirSync(root);
  await fileHelper.writeData(`${folder}colour.png`, image.canvas.toDataURL('image/png'));
  await fileHelper.writeData(`${folder}white.png`, image.binaryCanvas.toDataURL('image/png'));
  await fileHelper.exactWriteFile(`${folder}manifest.json`, JSON.stringify({ processingData: values }));
  return { print: { folder, place: { x, y, width, height }, values }, drawing: image.shotRes.canvas };
}

/** Turns the pictures into the printer's commands, in `outputFile`. */
export async function buildPrint({ deviceContext }: Contexts, { folder, place, values }: FilmPrint) {
  const { kvq, appDataPath } = deviceContext;
  const [along = 720, across = 1200, passes = 8] = String(values.dpiAndPassNum).split('_').map(Number);
  const result = await kvq.inkJetMdb({
    inputDir: folder,
    outputDir: folder + OUTPUT,
    area: place,
    passes,
    speed: MACHINE_LIMITS.KM410.travelSpeed * 60,
    dpi: [along, across],
    feathering: values.feathering,
    ink: { colour: values.colorOfInkVolume, white: values.whilehithOfInkVolume },
    whiteInset: values.whiteInkShrink,
  });
  return { result, outputFile: `${appDataPath}/${folder}${OUTPUT}print.gcode` };
}
