import nestedShapes from './nested-shapes.svg?raw';

/** What comes of each application, cut or burnt into a piece of wood. In a box of 248 by 148. */

const WOOD = '#e7c99a';
const CUT = '#a0713b';
const BURNT = '#5d3517';
const HOLE = '#fdf5e8';

const STAR = 'M0 -11L3.2 -3.9L10.5 -3.4L4.9 1.6L6.7 8.9L0 5L-6.7 8.9L-4.9 1.6L-10.5 -3.4L-3.2 -3.9Z';
const LEAF = 'M0 -54C9 -44 9 -30 0 -20C-9 -30 -9 -44 0 -54Z';

const range = (count: number) => Array.from({ length: count }, (_, index) => index);
const ground = `<path d="M0 0H248V148H0Z" fill="${WOOD}"/>`;
const cut = (path: string, place: string) =>
  `<path d="${path}" transform="${place}" fill="${HOLE}" stroke="${CUT}" stroke-width="1.5"/>`;

const rows = range(4).flatMap(row =>
  range(7).map(column => cut(STAR, `translate(${28 + column * 32} ${26 + row * 32})`)),
);
const circle = range(12).map(index => cut(LEAF, `translate(124 74) rotate(${index * 30})`));

/** From faint to dark, as power grows and speed falls. */
const tests = range(5).flatMap(row =>
  range(8).map(column => {
    const strength = ((column + 1) * (row + 1)) / 40;
    const place = `x="${34 + column * 24}" y="${18 + row * 24}" width="18" height="18"`;
    return `<rect ${place} fill="${BURNT}" fill-opacity="${(0.08 + 0.92 * strength).toFixed(2)}"/>`;
  }),
);

const MODULES = 21;
const inCorner = (x: number, y: number) => (x < 8 && y < 8) || (x > 12 && y < 8) || (x < 8 && y > 12);
const dots = range(MODULES * MODULES)
  .map(index => [index % MODULES, Math.floor(index / MODULES)] as const)
  .filter(([x, y]) => !inCorner(x, y) && (x * x * 7 + y * 13 + x * y * 3) % 5 < 2)
  .map(([x, y]) => `M${x} ${y}h1v1h-1Z`);
const corners = [
  [0, 0],
  [14, 0],
  [0, 14],
].map(([x, y]) => `M${x} ${y}h7v7h-7ZM${x + 1} ${y + 1}v5h5v-5ZM${x + 2} ${y + 2}h3v3h-3Z`);
const code = `<path transform="translate(71.5 21.500) scale(5)" d="${[...dots, ...corners].join('')}" fill="${BURNT}"/>`;

const measured = [
  cut('M0 0H120V52H76V24H44V52H0Z', 'translate(64 56)'),
  '<path d="M64 46V30M184 46V30M66 36H182M70 32L66 36L70 40M178 32L182 36L178 40" fill="none" stroke="#14782a" stroke-width="1.500"/>',
  '<path d="M104 22H144V50H104Z" fill="#e7c99a"/>',
  '<text x="124" y="41" fill="#14782a" font-size="14" font-weight="600" text-anchor="middle">120</text>',
];

const streets = [
  `<path d="M0 104C50 84 84 128 130 106S210 72 248 92V118C208 98 172 112 138 130S52 112 0 130Z" fill="${HOLE}" stroke="${CUT}"/>`,
  `<path d="M-4 40L252 14M30 -4L58 104M96 -4L112 112M166 -4L150 100M214 -4L206 82M-4 76L252 54M20 152L34 126M120 152L116 128M196 152L188 108" fill="none" stroke="${BURNT}" stroke-width="3"/>`,
  `<path d="M0 18L40 13M62 60L104 56M176 36L210 32M160 74L206 68M70 152L66 122" fill="none" stroke="${BURNT}" stroke-width="1.500"/>`,
];

const drawings: Partial<Record<string, readonly string[]>> = {
  liner: rows,
  radial: circle,
  param2: tests,
  qrcode: [code],
  measure: measured,
  brennic: streets,
};

const draw = (parts: readonly string[]) => `<svg viewBox="0 0 248 148">${ground}${parts.join('')}</svg>`;

/** The drawing of an application by its key; not each has one. */
export const tipPicture = (key: string): string | undefined =>
  key === 'nesting' ? nestedShapes : drawings[key] && draw(drawings[key]);
