import { mkdtempSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeEach, describe, expect, it } from 'vitest';
import * as kvq from '.';
import { createMethods } from './worker-methods';

let folder: string;
const methods = createMethods({ ...kvq });
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'loomwork-curved-'));
});

const write = (name: string, content: unknown) =>
  writeFileSync(join(folder, name), typeof content === 'string' ? content : JSON.stringify(content));
const element = { type: 'Vector', filename: 'a.svg', power: 50, speed: 600, repeat: 1 };
const line = '<svg><path d="M0 5L20 5"/></svg>';

const generate = async (funcName: string, slash = '') => {
  const outputFile = join(folder, 'gcode.txt');
  const result = await methods.genGCode({ inputDir: folder + slash, outputFile, funcName });
  return { result, text: result.code === 0 ? readFileSync(outputFile, 'utf8') : '' };
};

describe('a job over a curved surface', () => {
  const heights = [0, 10, 20].flatMap(x => [0, 10].map(y => ({ x, y, z: x === 10 ? 4 : 0 })));

  it('follows the surface, in the order of the layers, and can be run again', async () => {
    write('surface.json', { points: heights });
    write('a.svg', line);
    await sharp({ create: { width: 2, height: 2, channels: 3, background: '#000' } })
      .png()
      .toFile(join(folder, 'b.png'));
    const picture = { ...element, type: 'Bitmap', filename: 'b.png', x: 0, y: 0, cWidth: 2, cHeight: 2, dpi: [25.4] };
    write('manifest.json', {
      params: { surfacePath: 'surface.json', z_max: 3, offset: { x: 0, y: 1 } },
      head: 'M3',
      tail: 'M5',
      elements: [
        { ...picture, layer_id: 2, head: 'M106' },
        { ...element, layer_id: 1 },
      ],
    });
    const { result, text } = await generate('genCurveGcodeSync', '/');
    expect(result).toMatchObject({ code: 0, gcode: join(folder, 'gcode.txt'), fileSize: text.length });
    expect(result).toMatchObject({ bounds: { x: 0, y: 1.5, width: 20, height: 4.5 }, duration: expect.any(Number) });

    expect(text.match(/^(M.*|# END)$/gm)).toEqual(['M3', 'M106', 'M5', '# END']);
    const [outline, image] = text.split('M106');
    // Between the drawings the head lifts, crosses over everything, and comes down.
    expect(outline.match(/^G0.*/gm)).toEqual(['G0Z3S0', 'G0X0Y6', 'G0Z0', 'G0Z3S0']);
    expect(image.match(/^G0.*/gm)!.slice(0, 3)).toEqual(['G0Z3S0', 'G0X0Y1.5', 'G0Z0']);
    // Straight up to the highest place of the head, along it, and down again.
    const places = [...outline.matchAll(/^G1X([\d.]+)(?:F600)?(?:Z([\d.]+))?/gm)];
    let z = 0;
    for (const [, x, height] of places) {
      z = height === undefined ? z : Number(height);
      expect(z).toBeCloseTo(Math.min(3, 0.4 * Math.min(Number(x), 20 - Number(x))), 1);
    }
    expect(places.length).toBeLessThan(40);
    expect(image).toContain('G1X2Z.8F600S500');

    expect((await generate('genCurveGcodeSync')).text).toBe(text);
    expect(readdirSync(folder).sort()).toEqual(['a.svg', 'b.png', 'gcode.txt', 'manifest.json', 'surface.json']);
    expect(readFileSync(join(folder, 'a.svg'), 'utf8')).toBe(line);
  });

  it('moves every shape by the offset, also within groups', async () => {
    write('surface.json', [{ x: 0, y: 0, z: 1 }]);
    write('a.svg', '<svg><g transform="scale(2)"><rect x="1" y="1" width="2" height="2"></rect></g></svg>');
    const params = { surfacePath: 'surface.json', offset: { x: 10, y: 20 } };
    write('manifest.json', { params, elements: [{ ...element, layer_id: 1 }] });
    const { text } = await generate('genCurveGcodeSync');
    expect(text.match(/^G[01]X.*|^G1Y.*/gm)).toEqual(['G0X12Y22', 'G1X16F600S500', 'G1Y26', 'G1X12', 'G1Y22']);
  });

  it.each(['genCurveGcodeSync', 'genCylCurveGcodeSync'])(
    'refuses what is far too large before it is written: %s',
    async name => {
      write('surface.json', { points: heights });
      write('cylinder.json', { diameter: 40 });
      // Shorter stretches than the disk could hold.
      write('a.svg', '<svg><path d="M0 0L1e9 0"/></svg>');
      const area = { x: 0, y: 0, width: 100, height: 100 };
      const params = { surfacePath: 'surface.json', cylJsonPath: 'cylinder.json', area };
      write('manifest.json', { params, elements: [{ ...element, layer_id: 1 }] });
      expect((await generate(name)).result).toMatchObject({ code: -1, reason: 'outsideArea' });
    },
  );

  it('fails as a whole when one element fails', async () => {
    write('surface.json', { points: heights });
    write('a.svg', line);
    write('manifest.json', {
      params: { surfacePath: 'surface.json' },
      elements: [
        { ...element, layer_id: 1 },
        { ...element, layer_id: 2, filename: 'missing.svg' },
      ],
    });
    write('gcode.txt', 'old');
    const { result } = await generate('genCurveGcodeSync');
    expect(result).toMatchObject({ code: -1, gcode: '', msg: expect.stringContaining('missing.svg') });
    expect(readdirSync(folder)).not.toContain('gcode.txt');
  });
});

it('turns the body under the head', async () => {
  write('cylinder.json', { diameter: 40 });
  write('a.svg', '<svg><path d="M0 0L0 31.4159265"/></svg>');
  const params = { cylJsonPath: 'cylinder.json', z_max: 100 };
  write('manifest.json', { params, elements: [{ ...element, layer_id: 1 }] });
  const { text } = await generate('genCylCurveGcodeSync');
  expect(text.split('\n')[0]).toContain('"rm":2.864789');
  expect(text).toContain('"keys":["x","u"]');
  expect(text).toContain('G0Z20S0\nG0X0U0\n');
  expect(text).toMatch(/G1U90\nG0S0\n# END\n$/);

  // The drawing may be higher than the work area, but not wider.
  const area = { x: 0, y: 0, width: 10, height: 10 };
  write('manifest.json', { params: { ...params, area }, elements: [{ ...element, layer_id: 1 }] });
  expect((await generate('genCylCurveGcodeSync')).result.code).toBe(0);
  write('a.svg', line);
  expect((await generate('genCylCurveGcodeSync')).result).toMatchObject({ code: -1, reason: 'outsideArea' });
});
