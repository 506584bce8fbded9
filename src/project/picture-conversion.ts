export function downloadURL(url: string, name = 'Untitled.png'): void {
  Object.assign(document.createElement('a'), { href: url, download: name }).click();
}

export function canvasToBlob(canvas: HTMLCanvasElement): Promise<Blob> {
  return new Promise((resolve, reject) =>
    canvas.toBlob(blob => (blob ? resolve(blob) : reject(new Error('The picture can’t be encoded.'))), 'image/png'),
  );
}

export function imgToCanvas(image: HTMLImageElement): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width: image.width, height: image.height });
  canvas.getContext('2d')!.drawImage(image, 0, 0);
  return canvas;
}

export async function bufferToCanvas(buffer?: BlobPart | null): Promise<HTMLCanvasElement | undefined> {
  if (!buffer) {
    console.error('buffer is required');
    return undefined;
  }
  const url = URL.createObjectURL(new Blob([buffer]));
  try {
    const image = new Image();
    image.src = url;
    await image.decode();
    return imgToCanvas(image);
  } finally {
    URL.revokeObjectURL(url);
  }
}
