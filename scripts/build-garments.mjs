// Draws the small pictures that the catalogue of products shows at once. The large ones are drawn when they are needed.
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { readSource } from './read-source.mjs';

/** Twice as fine as a tile. */
const SIZE = 220;

export const buildGarments = async ({ root, dist }) => {
  const { default: sharp } = await import('sharp');
  const source = name => readSource(join(root, 'src/library/mockup/garments', name));
  const [{ garments }, { renderGarment }] = await Promise.all([source('garment-list.ts'), source('render-garment.ts')]);
  const target = join(dist, 'drawings/garments');
  rmSync(target, { recursive: true, force: true });
  mkdirSync(target, { recursive: true });

  const makeCover =
    (pixels, { side, origin }) =>
    (path, width, dash) => {
      const pen = `fill="none" stroke="#fff" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`;
      const style = width ? `${pen} stroke-dasharray="${dash?.join(' ') ?? 'none'}"` : 'fill="#fff"';
      const view = `viewBox="${-origin.x} ${-origin.y} ${side} ${side}"`;
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${pixels}" height="${pixels}" ${view}><path d="${path}" ${style}/></svg>`;
      return sharp(Buffer.from(svg)).ensureAlpha().extractChannel(3).raw().toBuffer();
    };
  const raw = { width: SIZE, height: SIZE, channels: 4 };
  for (const [index, garment] of garments.entries()) {
    const drawing = garment.draw('Front', garment.defaultSize);
    const { model, scene } = await renderGarment(drawing, garment.colours, {
      pixels: SIZE,
      makeCover,
      seed: index + 1,
    });
    await sharp(model, { raw })
      .composite([{ input: Buffer.from(scene), raw }])
      .removeAlpha()
      .png({ compressionLevel: 9 })
      .toFile(join(target, `${garment.modelId}.thumbnail.png`));
  }
};
