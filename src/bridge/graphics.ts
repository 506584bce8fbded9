import type { OsInfo } from './types';

type Graphics = Pick<OsInfo, 'maxTextureSize' | 'isWebGLSupported'>;

const probe = () => {
  const gl = new OffscreenCanvas(1, 1).getContext('webgl', { stencil: true });
  const maxTextureSize = gl?.getParameter(gl.MAX_TEXTURE_SIZE) as number | undefined;
  const isWebGLSupported = Boolean(gl?.getContextAttributes()?.stencil);
  // Browsers keep only a few contexts alive: one that stays would cost a canvas its own.
  gl?.getExtension('WEBGL_lose_context')?.loseContext();
  postMessage({ maxTextureSize, isWebGLSupported });
};

/** What the page may draw with. Asked in a worker: the first context can hold its thread up for seconds. */
export const readGraphics = async (): Promise<Graphics> => {
  if (!window.WebGLRenderingContext) return { isWebGLSupported: false };
  const script = URL.createObjectURL(new Blob([`(${String(probe)})()`], { type: 'text/javascript' }));
  const worker = new Worker(script);
  try {
    return await new Promise<Graphics>(resolve => {
      worker.onmessage = ({ data }: MessageEvent<Graphics>) => resolve(data);
      worker.onerror = () => resolve({ isWebGLSupported: false });
    });
  } finally {
    worker.terminate();
    URL.revokeObjectURL(script);
  }
};
