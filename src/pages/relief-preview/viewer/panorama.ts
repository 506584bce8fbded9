import { CanvasTexture, EquirectangularRefractionMapping, SRGBColorSpace, type Texture } from 'three';

const [WIDTH, HEIGHT] = [1024, 512];

/** Lights of a studio: place and size in parts of the panorama, and how bright. The camera's back is at 0.75. */
const LIGHTS = [
  [0.88, 0.22, 0.1, 1],
  [0.62, 0.3, 0.05, 0.5],
  [0.25, 0.2, 0.12, 0.6],
] as const;

/** What is around the block: a quiet room with a window at the upper left, so that slopes differ at the first look. */
export const createPanorama = (): Texture => {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext('2d')!;
  const room = context.createLinearGradient(0, 0, 0, HEIGHT);
  room.addColorStop(0, '#dfe3e8');
  room.addColorStop(0.5, '#aab0b8');
  room.addColorStop(1, '#5c6269');
  context.fillStyle = room;
  context.fillRect(0, 0, WIDTH, HEIGHT);
  for (const [x, y, size, strength] of LIGHTS) {
    const [left, top, radius] = [x * WIDTH, y * HEIGHT, size * WIDTH];
    const glow = context.createRadialGradient(left, top, 0, left, top, radius);
    glow.addColorStop(0, `rgb(255 255 255 / ${strength})`);
    glow.addColorStop(0.55, `rgb(255 255 255 / ${strength * 0.8})`);
    glow.addColorStop(1, 'rgb(255 255 255 / 0)');
    context.fillStyle = glow;
    context.fillRect(0, 0, WIDTH, HEIGHT);
  }
  const texture = new CanvasTexture(canvas);
  texture.mapping = EquirectangularRefractionMapping;
  texture.colorSpace = SRGBColorSpace;
  return texture;
};
