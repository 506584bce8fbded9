import { PDFiumLibrary } from '@hyzyla/pdfium';
import wasmUrl from '@hyzyla/pdfium/pdfium.wasm?url';

/** Two pixels for each point of the page: sharp enough to engrave. */
const SCALE = 2;

/** Where a PNG file may say how large its pixels are. */
const BEHIND_HEADER = 33;
/** Says that two pixels are a point long, with the sum that proves it. */
const DENSITY = [0, 0, 0, 9, 112, 72, 89, 115, 0, 0, 22, 37, 0, 0, 22, 37, 1, 73, 82, 36, 240];

/** Else a page would come twice as large as it is. */
export const withDensity = (png: Blob): Blob =>
  new Blob([png.slice(0, BEHIND_HEADER), new Uint8Array(DENSITY), png.slice(BEHIND_HEADER)], { type: png.type });

let library: Promise<PDFiumLibrary> | undefined;

async function toPng(data: Uint8Array, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')!.putImageData(new ImageData(new Uint8ClampedArray(data), width, height), 0, 0);
  return withDensity(await canvas.convertToBlob({ type: 'image/png' }));
}

/** The first page of a document as a picture, nothing when it can't be read. */
export async function pdfToImage({ buffer }: { buffer: ArrayBuffer | Uint8Array }) {
  try {
    const pdfium = await (library ??= PDFiumLibrary.init({ wasmUrl }));
    const document = await pdfium.loadDocument(new Uint8Array(buffer as ArrayBuffer));
    const page = await document
      .getPage(0)
      .render({ scale: SCALE, render: 'bitmap' })
      .finally(() => document.destroy());
    const image = await toPng(page.data, page.width, page.height);
    return { buffer: await image.arrayBuffer(), fileName: 'image.png', type: image.type };
  } catch (error) {
    console.error('=> TransformPDF', error);
    return null;
  }
}
