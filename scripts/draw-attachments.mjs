// Writes the models of the devices that turn a round workpiece: `node scripts/draw-attachments.mjs`.
import { writeFileSync } from 'node:fs';
import { BoxGeometry, CylinderGeometry, Group, Mesh, MeshStandardMaterial } from 'three';
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js';

/** All that the exporter wants of a browser. */
globalThis.FileReader = class {
  async readAsArrayBuffer(blob) {
    this.result = await blob.arrayBuffer();
    this.onloadend();
  }
};

const material = (color, metalness, roughness) => new MeshStandardMaterial({ color, metalness, roughness });
const housing = material(0x33363b, 0.2, 0.7);
const steel = material(0xc8ccd1, 0.9, 0.35);
const rubber = material(0x17181a, 0, 0.95);
const cube = new BoxGeometry();
/** Lies along x, as the workpiece does. */
const disc = new CylinderGeometry(0.5, 0.5, 1, 40).rotateZ(Math.PI / 2);

/** Sizes and places are in millimetres, x along the workpiece, y up. */
const piece = (geometry, look, size, at, angle = 0) => {
  const mesh = new Mesh(geometry, look);
  mesh.scale.set(...size);
  mesh.position.set(...at);
  mesh.rotation.x = angle;
  return mesh;
};

/** Two rollers turn what lies on them. */
const roller = [
  piece(cube, housing, [190, 14, 90], [0, 7, 0]),
  ...[-83, 83].map(x => piece(cube, housing, [12, 40, 76], [x, 27, 0])),
  ...[-18, 18].flatMap(z => [
    piece(disc, steel, [170, 8, 8], [0, 34, z]),
    piece(disc, rubber, [140, 22, 22], [0, 34, z]),
  ]),
];

const AXIS = 62;
/** Three jaws hold a workpiece at its end. */
const chuck = [
  piece(cube, housing, [110, 14, 90], [-30, 7, 0]),
  piece(cube, housing, [60, 96, 80], [-50, 62, 0]),
  piece(disc, steel, [24, 72, 72], [-8, AXIS, 0]),
  ...[0, 1, 2].map(index => {
    const angle = (index / 3) * 2 * Math.PI;
    const at = [14, AXIS + 20 * Math.cos(angle), 20 * Math.sin(angle)];
    return piece(cube, steel, [24, 20, 10], at, angle);
  }),
];

for (const [name, pieces] of Object.entries({ roller, chuck })) {
  const model = new Group().add(...pieces);
  // The format counts in metres.
  model.scale.setScalar(0.001);
  const file = await new GLTFExporter().parseAsync(model, { binary: true });
  writeFileSync(new URL(`../src/devices/extension/attachments/${name}.glb`, import.meta.url), Buffer.from(file));
}
