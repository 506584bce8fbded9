// Writes the animation that ends a machine's guide, in the SVGA format: a mark is ticked while sparks fly apart.
import { deflateSync } from 'node:zlib';

const SIZE = 360;
const FPS = 30;
const FRAMES = 60;
const ACCENT = [0.157, 0.745, 0.267, 1];
const SPARKS = [ACCENT, [0.988, 0.702, 0.22, 1], [0.4, 0.478, 0.545, 1]];

// ---- the format: fields of a number and a kind, each a float, a whole number or a part with its length before it

const varint = value => (value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))]);
const whole = (field, value) => Buffer.from([...varint(field * 8), ...varint(value)]);
const float = (field, value) => {
  const bytes = Buffer.alloc(4);
  bytes.writeFloatLE(value);
  return Buffer.concat([Buffer.from(varint(field * 8 + 5)), bytes]);
};
const part = (field, content) => {
  const bytes = Buffer.concat([content].flat().map(one => Buffer.from(one)));
  return Buffer.concat([Buffer.from([...varint(field * 8 + 2), ...varint(bytes.length)]), bytes]);
};
const floats = values => values.map((value, index) => float(index + 1, value));

const KIND = { path: 0, ellipse: 2 };
const shape = (kind, args, styles) => [whole(1, KIND[kind]), part(kind === 'path' ? 2 : 4, args), part(10, styles)];
const disc = (x, y, radius, colour) => shape('ellipse', floats([x, y, radius, radius]), [part(1, floats(colour))]);
const line = (d, width, colour) =>
  shape('path', [part(1, [d])], [part(2, floats(colour)), float(3, width), whole(4, 1), whole(5, 1)]);

const frame = (alpha, shapes) => [
  float(1, alpha),
  part(2, floats([0, 0, SIZE, SIZE])),
  part(3, floats([1, 0, 0, 1, 0, 0])),
  ...shapes.map(one => part(5, one)),
];

// ---- what it shows

const ease = time => 1 - (1 - Math.min(1, Math.max(0, time))) ** 3;
const MIDDLE = SIZE / 2;
const TICK = [
  [-30, 2],
  [-9, 23],
  [32, -20],
].map(([x, y]) => [MIDDLE + x, MIDDLE + y]);
const between = ([x1, y1], [x2, y2], part) => [x1 + (x2 - x1) * part, y1 + (y2 - y1) * part];

function draw(index) {
  const time = index / FPS;
  const fly = ease((time - 0.2) / 1);
  const sparks = Array.from({ length: 18 }, (_, spark) => {
    const angle = (spark * Math.PI) / 9;
    const distance = 70 + fly * (60 + 30 * (spark % 3));
    const [x, y] = [MIDDLE + Math.cos(angle) * distance, MIDDLE + Math.sin(angle) * distance];
    return disc(x, y, Math.max(0.1, 6 * (1 - fly)), SPARKS[spark % SPARKS.length]);
  });
  const drawn = ease((time - 0.3) / 0.5);
  const bend = Math.min(1, drawn * 3);
  const points = [TICK[0], between(TICK[0], TICK[1], bend)];
  if (bend === 1) points.push(between(TICK[1], TICK[2], (drawn - 1 / 3) * 1.5));
  const tick = `M${points.map(point => point.map(value => value.toFixed(2)).join(' ')).join(' L')}`;
  return frame(1 - ease((time - 1.7) / 0.3), [
    ...(fly > 0 && fly < 1 ? sparks : []),
    disc(MIDDLE, MIDDLE, 72 * ease(time / 0.35), ACCENT),
    ...(drawn > 0 ? [line(tick, 11, [1, 1, 1, 1])] : []),
  ]);
}

export const doneAnimation = () => {
  const size = [float(1, SIZE), float(2, SIZE), whole(3, FPS), whole(4, FRAMES)];
  const frames = Array.from({ length: FRAMES }, (_, index) => part(2, draw(index)));
  const sprite = [part(1, ['mark.vector']), ...frames];
  return deflateSync(Buffer.concat([part(1, ['2.0']), part(2, size), part(4, sprite)]));
};
