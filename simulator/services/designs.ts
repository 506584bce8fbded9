/*
 * Provides a small set of ornamental designs and turns them into what the community serves: a
 * picture, a project file and a banner. Helper functions calculate the outlines as SVG path data
 * when the module loads, all around the centre 50, 50 of a plate of 100. The three outputs use
 * these same paths, so picture and file can't differ in shape. Order matters, as the first path is
 * the plate and the rest lie upon it.
 */
import { getPathDomBBox } from '../../src/geometry/path-bounds';

/** Designs that the stand-in's community shares: drawn from a few numbers, so that they need no files. */
export interface Design {
  id: string;
  title: string;
  author: string;
  machine: string;
  materials: string[];
  /** In dollars; nothing for a free one. */
  price?: number;
  discount?: number;
  memberPrice?: number;
  tag?: 'Best Seller' | 'Exclusive' | 'New';
  /** Outlines in millimetres within a plate of 100, the plate's own first. */
  paths: string[];
}

const round = (value: number) => Math.round(value * 100) / 100;
/**
 * Angles are in radians, and 0 points to the right. As y grows downwards in SVG, larger angles go
 * clockwise.
 */
const point = (angle: number, radius: number) =>
  `${round(50 + radius * Math.cos(angle))} ${round(50 + radius * Math.sin(angle))}`;
const turn = (index: number, count: number) => (2 * Math.PI * index) / count;

/**
 * Made of two half circles, because an SVG arc that ends where it starts draws nothing. A radius
 * of 48 runs from 98 50 to 2 50 and back.
 */
const disc = (radius: number) => {
  const arc = `A${radius} ${radius} 0 1 1 `;
  return `M${point(0, radius)}${arc}${point(Math.PI, radius)}${arc}${point(0, radius)}Z`;
};
/**
 * A pointed leaf along a ray from the centre, made of two curves that meet at both tips. Dividing
 * `width` by the middle radius turns a length into an angle: from 26 to 44 the middle is 35, so a
 * width of 5 gives 5 / 35, about 0.14 radians to each side. The curve passes its control point at
 * about half that distance, so the leaf is roughly as wide as `width` says. `from` and `to` must
 * not add up to 0.
 */
const leaf = (angle: number, from: number, to: number, width: number) => {
  const middle = (from + to) / 2;
  const [left, right] = [-width, width].map(side => point(angle + side / middle, middle));
  return `M${point(angle, from)}Q${left} ${point(angle, to)}Q${right} ${point(angle, from)}Z`;
};
const ring = (count: number, from: number, to: number, width: number) =>
  Array.from({ length: count }, (_, index) => leaf(turn(index, count), from, to, width));
/**
 * The half step turns the shape so that a square stands on a flat side and a hexagon has a corner
 * at the top. `radius` reaches to the corners: a square with 60 goes from about 7.57 to 92.43 and
 * so fits on the plate.
 */
const polygon = (corners: number, radius: number, x = 0, y = 0) => {
  const list = Array.from({ length: corners }, (_, index) => {
    const angle = turn(index + 0.5, corners);
    return `${round(50 + x + radius * Math.cos(angle))} ${round(50 + y + radius * Math.sin(angle))}`;
  });
  return `M${list.join('L')}Z`;
};
const honeycomb = (size: number) => {
  const cells: string[] = [];
  for (let row = -3; row <= 3; row++)
    for (let column = -3; column <= 3; column++) {
      // Odd rows move by half a cell so that the hexagons interlock. `row % 2` is -1 for negative
      // odd rows, which is truthy as well, so they move too.
      const [x, y] = [(column + (row % 2 ? 0.5 : 0)) * size * 1.9, row * size * 1.65];
      // Keeps cells whose centre is near enough to leave a rim. With a size of 9 the limit is 31
      // and 13 cells remain, each drawn at 0.9 of the size to leave bars between them.
      if (Math.hypot(x, y) < 40 - size) cells.push(polygon(6, size * 0.9, x, y));
    }
  return cells;
};
/**
 * Four corners for each tooth, two on the outer radius 47 and two on the inner 39, so 16 teeth
 * give 64 corners.
 */
const gear = (teeth: number) => {
  const corners = Array.from({ length: teeth * 4 }, (_, index) =>
    point(turn(index, teeth * 4), index % 4 < 2 ? 47 : 39),
  );
  return `M${corners.join('L')}Z`;
};

const byMarlo = { machine: 'Marlo', materials: ['Basswood'] };

/**
 * The order shows: the banners take their designs from this list three at a time. Ids have to be
 * unique and fit into an address, as routes find a design by them.
 */
export const designs: Design[] = [
  {
    id: 'sunflower',
    title: 'Sunflower trivet',
    author: 'Priya Nair',
    ...byMarlo,
    price: 4.9,
    memberPrice: 0,
    tag: 'Best Seller' as const,
    paths: [disc(48), ...ring(20, 26, 44, 5), ...ring(14, 10, 25, 4)],
  },
  {
    id: 'comb',
    title: 'Honeycomb coaster',
    author: 'Jonas Weber',
    ...byMarlo,
    paths: [polygon(6, 48), ...honeycomb(9)],
  },
  {
    id: 'gear',
    title: 'Gear clock face',
    author: 'Elsie Byrne',
    ...byMarlo,
    price: 6,
    discount: 4.5,
    memberPrice: 3,
    paths: [gear(16), disc(8), ...ring(6, 14, 34, 8)],
  },
  {
    id: 'snow',
    title: 'Snow star',
    author: 'Kofi Mensah',
    ...byMarlo,
    paths: [polygon(12, 48), ...ring(6, 8, 44, 5), ...ring(12, 26, 40, 2)],
  },
  {
    id: 'rose',
    title: 'Rose window',
    author: 'Ines Duarte',
    ...byMarlo,
    price: 2.5,
    tag: 'New' as const,
    paths: [disc(48), ...ring(12, 16, 44, 9), ...ring(24, 38, 46, 1.6)],
  },
  {
    id: 'dahlia',
    title: 'Dahlia lamp side',
    author: 'Mira Solberg',
    ...byMarlo,
    paths: [polygon(4, 60), ...ring(16, 24, 40, 6), ...ring(8, 8, 22, 6)],
  },
  {
    id: 'wheel',
    title: 'Wagon wheel',
    author: 'Jonas Weber',
    ...byMarlo,
    paths: [disc(48), disc(7), ...ring(8, 12, 42, 11)],
  },
];

/** As the community shows it: the piece, cut from wood, on a quiet ground. */
export const toPicture = ({
  paths,
}: Design): string => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-26 -9 152 118">
<rect x="-26" y="-9" width="152" height="118" fill="#c3cac3"/>
<path transform="translate(1.5 3)" fill="#000" fill-opacity=".22" fill-rule="evenodd" d="${paths.join('')}"/>
<path fill="#c58f56" stroke="#7a4a22" stroke-width=".6" fill-rule="evenodd" d="${paths.join('')}"/></svg>`;

/**
 * Serves both as the key of the layer and as the tag of each outline, which is how the outlines
 * find their layer. `paint` has the same red as a number.
 */
const COLOUR = '#ff0000';

/** A project file with the outlines, ready to be cut. */
export function toProject({ id, paths }: Design): string {
  // Shared by fill and stroke. The fill switches `visible` off after the spread, so only the lines
  // remain.
  const paint = { paintType: 'color', visible: true, color: 0xff0000, alpha: 1 };
  // Position and size are measured from the path itself, so they can't disagree with the shape.
  const placed = paths.map(dPath => ({ dPath, ...getPathDomBBox(dPath) }));
  // Each outline becomes an object of its own, without scale or rotation. `zOrder` counts from 1
  // in the order of the paths, which puts the plate at the bottom.
  const displays = placed.map(({ dPath, x, y, width, height }, index) => ({
    id: `${id}-${index}`,
    type: 'PATH',
    x,
    y,
    angle: 0,
    width,
    height,
    dPath,
    scale: { x: 1, y: 1 },
    skew: { x: 0, y: 0 },
    pivot: { x: 0, y: 0 },
    localSkew: { x: 0, y: 0 },
    offsetX: 0,
    offsetY: 0,
    graphicX: 0,
    graphicY: 0,
    lockRatio: true,
    isClosePath: true,
    zOrder: index + 1,
    layerTag: COLOUR,
    layerColor: COLOUR,
    originColor: COLOUR,
    visible: true,
    visibleState: true,
    enableTransform: true,
    lockState: false,
    isFill: false,
    fillRule: 'nonzero',
    customData: {},
    fill: { ...paint, visible: false },
    stroke: { ...paint, width: 1, cap: 'butt', join: 'miter', miterLimit: 4, alignment: 0.5 },
  }));
  const layerData = { [COLOUR]: { name: '{Red}', order: 1, visible: true } };
  return JSON.stringify({
    canvasId: id,
    canvas: [{ id, title: '{panel}1', layerData, groupData: {}, displays, extendInfo: { version: '2.0.0' } }],
    extId: '',
    extName: '',
    version: '1.0.0',
    created: 0,
    modify: 0,
    ua: '',
    meta: [],
    minRequiredVersion: '',
    device: { id: '', power: 0, data: { dataType: 'Map', value: [] }, materialList: [], materialTypeList: [] },
  });
}

/** A wide picture with a row of designs. */
export const toBanner = (
  title: string,
  text: string,
  shown: Design[],
): string => `<svg xmlns="http://www.w3.org/2000/svg"
 viewBox="0 0 1140 180"><defs><linearGradient id="g"><stop stop-color="#1e3b2c"/><stop offset="1" stop-color="#42735a"/>
</linearGradient></defs><rect width="1140" height="180" fill="url(#g)"/><g fill="#fff" font-family="Inter, system-ui, sans-serif">
<text x="124" y="78" font-size="28" font-weight="600">${title}</text><text x="124" y="108" font-size="14">${text}</text></g>
${shown.map(({ paths }, index) => `<path transform="translate(${620 + index * 130} 32) scale(1.15)" fill="#ffe6b0" fill-rule="evenodd" d="${paths.join('')}"/>`).join('')}</svg>`;
