/*
 * Brings a finished AI picture onto the canvas, traced into coloured paths first when its style is
 * a vector one and the service didn't already deliver an SVG. For a trace, the pixels are read
 * from a canvas, split into layers by colour, thinned out to the dark ones if the style wants
 * that, and written as an SVG file. The result is marked as downloaded only after the picture has
 * been placed, first in the object that was handed in and then at the service, so a rejection on
 * the way leaves both marks alone.
 */
import { GTM_IMAGE_SOURCE } from '@/platform/analytics/sources';
import { logger } from '@/platform/logger';
import { useImportStore } from '@/project/stores/import-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { updateTaskResult } from '../ai-service';
import type { HistoryResult, PictureStyle } from '../panel-types';
import { downloadPicture, placePicture } from '../pictures/result-picture';

/** Darker colours count as lines, the others as ground. */
const DARK = 70;

/**
 * All parts must be below the limit: "69,69,69" is dark, "0,0,70" is not. A part that isn't a
 * number fails the comparison, so such a colour counts as ground.
 */
const isBlackColor = (colour: string): boolean => colour.split(',').every(part => Number(part) < DARK);

interface TracedLayer {
  path: string | string[];
  /** Such as "255,0,0". */
  color: string;
}

export async function getImageDataFromURL(url: string): Promise<ImageData> {
  const picture = await createImageBitmap(await downloadPicture(url));
  const { width, height } = picture;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0);
  // Frees the bitmap's memory early. The size had to be read before, as a closed bitmap reports 0
  // for both sides.
  picture.close();
  return context.getImageData(0, 0, width, height);
}

/** A drawing of a picture's coloured layers. */
function buildTracedSvg(
  layers: readonly TracedLayer[],
  { width, height }: { width: number; height: number },
  id = '',
): string {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.setAttribute('data-software', 'Imagora');
  svg.setAttribute('data-id', id);
  svg.setAttribute('viewBox', `0 0 ${width} ${height}`);
  for (const { path, color } of layers) {
    const element = document.createElementNS(svg.namespaceURI, 'path');
    // One path or several end up in one attribute: "M0 0" stays as it is, and ["M0 0", "M5 5"]
    // becomes "M0 0 M5 5".
    element.setAttribute('d', [path].flat().join(' '));
    element.setAttribute('fill', `rgb(${color})`);
    svg.append(element);
  }
  return new XMLSerializer().serializeToString(svg);
}

async function traceResult({ image_url: url, image_id: id }: HistoryResult, style: PictureStyle): Promise<File> {
  const pixels = await getImageDataFromURL(url);
  const { aberrationThreshold, turdsize, alphamax } = style.svgParams ?? {};
  // The fallbacks use `||`, so a 0 from the style counts as not given: a `turdsize` of 0 is passed
  // on as 50.
  const traced: unknown = await QCanvasManager.convertToSvgPath(pixels, {
    aberrationThreshold: aberrationThreshold || 100,
    turdsize: turdsize || 50,
    alphamax: alphamax || 0.8,
    layeredByColor: true,
  });
  // Anything but an array is taken as no layers and ends in the error below.
  const all = Array.isArray(traced) ? (traced as TracedLayer[]) : [];
  const layers = style.svgNoBackground ? all.filter(({ color }) => isBlackColor(color)) : all;
  // Rejects instead of placing an empty drawing. With `svgNoBackground` this also happens when
  // there are layers but none of them is dark.
  if (!layers.length) throw new Error('The picture has no lines.');
  return new File([buildTracedSvg(layers, pixels, id)], 'imageName.svg', { type: 'image/svg+xml' });
}

interface ImportedResult {
  taskId: string;
  result: HistoryResult;
  style?: PictureStyle;
  traceInfo: Record<string, unknown>;
}

/** Puts a result onto the canvas in one step; that of a vector style as paths. */
export async function importResult({ taskId, result, style, traceInfo }: ImportedResult): Promise<void> {
  const { image_url: url } = result;
  const source = GTM_IMAGE_SOURCE.IMAGORA;
  const isVector = Boolean(style?.isVector);
  // A picture that was just made has no size of its own that could matter.
  const options = {
    source,
    resourceOrigin: source,
    fitToViewPort: true,
    traceInfo: { ...traceInfo, image_type: isVector ? 'svg' : 'png', ids: taskId, url, name: result.image_name },
  };
  // Only the path of the address is tested, so "/a.svg?x=1" still counts as an SVG and isn't
  // traced again. `new URL` throws for an address that isn't absolute.
  if (isVector && !/\.svg$/i.test(new URL(url).pathname))
    await useImportStore().openImage({ file: await traceResult(result, style!), ...options });
  else await placePicture(url, /\.svg$/i.test(new URL(url).pathname) ? 'imageName.svg' : 'imageName.png', options);
  // Changes the caller's own object, so whatever shows this result sees the mark without loading
  // the history again.
  result.downloaded = 1;
  const done = { task_id: taskId, image_url: url, is_dislike: 0, downloaded: 1 };
  // Not awaited: the picture is on the canvas already, so a failure here is only logged and
  // doesn't reject the import.
  updateTaskResult(done).catch((error: unknown) => logger.warn('=> AI history: import', error));
}
