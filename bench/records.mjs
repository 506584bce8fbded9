// Reading 10,000 stored elements into the model and writing them back, without drawing, beside JSON on the same records.
import { join, resolve } from 'node:path';
import { build } from 'esbuild';
import { median } from './helpers/median.mjs';

const root = resolve(import.meta.dirname, '..');
const COUNT = 10_000;

const { outputFiles } = await build({
  stdin: {
    contents: `export { createDisplayByType } from '@/canvas/model/factory';
      export { SceneNode } from '@/canvas/scene';`,
    resolveDir: root,
    loader: 'ts',
  },
  alias: { '@': join(root, 'src') },
  bundle: true,
  write: false,
  format: 'esm',
  platform: 'node',
  logLevel: 'error',
});
const code = Buffer.from(outputFiles[0].contents).toString('base64');
const { createDisplayByType, SceneNode } = await import(`data:text/javascript;base64,${code}`);

const paint = { paintType: 'color', color: 0, alpha: 1 };
const common = {
  angle: 12,
  scale: { x: 1, y: 1 },
  skew: { x: 0, y: 0 },
  pivot: { x: 0, y: 0 },
  width: 20,
  height: 10,
  layerTag: '#00befe',
  layerColor: '#00befe',
  fill: { ...paint, visible: false },
  stroke: { ...paint, visible: true, width: 1, cap: 'butt', join: 'miter', miterLimit: 4, alignment: 0.5 },
};
const kinds = [
  { type: 'CIRCLE', scale: { x: 0.01, y: 0.01 } },
  { type: 'RECT', radius: 2 },
  { type: 'LINE', endPoint: { x: 20, y: 10 } },
  { type: 'POLYGON', points: [0, 0, 20, 0, 20, 10, 5, 8], isClosePath: true },
  { type: 'PATH', dPath: 'M0 5C0 0 20 0 20 5C20 10 10 10 10 6C10 2 2 10 0 5Z' },
];
const records = Array.from({ length: COUNT }, (_, i) => ({
  ...common,
  ...kinds[i % kinds.length],
  id: `element-${i}`,
  groupTag: `tag-${i}`,
  x: (i % 100) * 4,
  y: Math.floor(i / 100) * 3,
  zOrder: i,
}));

const time = work => {
  const begin = performance.now();
  const result = work();
  return { result, ms: Math.round(performance.now() - begin) };
};

const runs = Array.from({ length: 5 }, () => {
  const layer = new SceneNode();
  const read = time(() => records.map(record => layer.addChild(createDisplayByType(record.type, record))));
  const written = time(() => read.result.map(element => element.toJSON(layer)));
  const json = time(() => JSON.parse(JSON.stringify(written.result)));
  return { read: read.ms, write: written.ms, json: json.ms };
});
const [read, write, json] = ['read', 'write', 'json'].map(key => median(runs.map(run => run[key])));
console.log(`${COUNT} elements: read in ${read} ms, written in ${write} ms; the same records through JSON ${json} ms`);
if (Math.max(read, write) > 1000) process.exitCode = 1;
