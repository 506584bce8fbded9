import { readFile } from 'node:fs/promises';
import { Box3 } from 'three';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { expect, it } from 'vitest';

it.each([
  ['roller', [190, 47, 90]],
  ['chuck', [111, 110, 90]],
])('has a model of the %s in its real size', async (name, size) => {
  const file = await readFile(new URL(`./attachments/${name}.glb`, import.meta.url));
  const { scene } = await new GLTFLoader().parseAsync(new Uint8Array(file).buffer, '');
  const { min, max } = new Box3().setFromObject(scene);
  expect([max.x - min.x, max.y - min.y, max.z - min.z].map(metres => Math.round(metres * 1000))).toEqual(size);
});
