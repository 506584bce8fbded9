import { PDFiumLibrary } from '@hyzyla/pdfium';
import wasmUrl from '@hyzyla/pdfium/pdfium.wasm?url';

/** Two pixels for each point of the page: sharp enough to engrave. */
const SCALE = 2;

let library: Promise<PDFiumLibrary> | undefined;

async function toPng(data: Uint8Array, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')!.putImageData(new ImageData(new Uint8ClampedArray(data), width, height), 0, 0);
  return canvas.convertToBlob({ type: 'image/png' });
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
