import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, it } from 'vitest';
import { writePrintJob } from './print-job';

const folder = mkdtempSync(join(tmpdir(), 'loomwork-print-'));
afterAll(() => rmSync(folder, { recursive: true }));

const picture = (background: string) => sharp({ create: { width: 100, height: 100, channels: 3, background } });
const print = () =>
  writePrintJob({
    ...{ inputDir: folder, outputDir: folder, area: { x: 50, y: 20, width: 50, height: 50 }, passes: 5, speed: 6000 },
  });

it('moves the head only over what gets ink, and sends both pictures along', async () => {
  const square = { input: await picture('black').resize(20, 10).png().toBuffer(), left: 40, top: 30 };
  await picture('red').png().toFile(join(folder, 'colour.png'));
  await picture('white').composite([square]).png().toFile(join(folder, 'white.png'));
  const { code, file } = await print();
  expect(code).toBe(0);
  const lines = readFileSync(file!, 'utf8').split('\n');
  expect(lines.filter(line => line.startsWith('G1'))).toEqual(['G1X70.000F6000S1000']);
  expect(lines).toContain('G0X80.000Y37.500S0');
  const sent = lines.flatMap(line => (line.startsWith(';colour ') ? line.slice(8) : [])).join('');
  expect(Buffer.from(sent, 'base64')).toEqual(readFileSync(join(folder, 'colour.png')));
});

it('says that there is nothing to print', async () => {
  await picture('white').png().toFile(join(folder, 'white.png'));
  expect(await print()).toMatchObject({ code: -1, reason: 'nothingBurns' });
});
