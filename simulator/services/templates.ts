/*
 * Offers a fixed set of drawings by category, each built from circles and rectangles on a field of
 * 100 by 100. The list gives ids and cover addresses, and an id leads to the address of a project
 * file. Covers and project files are made from the same shapes at each request, so a changed shape
 * shows in both.
 */
import { Reply, ServiceFailure, type ServiceSimulator } from './server';

type Shape = [kind: 'RECT' | 'CIRCLE', x: number, y: number, width: number, height: number, colour: number];

/**
 * Takes the centre but gives the box by its upper left corner, as a `Shape` needs it: `circle(22,
 * 22, 16, …)` becomes x 6, y 6 and 32 on each side.
 */
const circle = (x: number, y: number, radius: number, colour: number): Shape => {
  const side = 2 * radius;
  return ['CIRCLE', x - radius, y - radius, side, side, colour];
};
const rect = (...box: [x: number, y: number, width: number, height: number, colour: number]): Shape => ['RECT', ...box];
const times = <T>(count: number, make: (index: number) => T) =>
  Array.from({ length: count }, (_, index) => make(index));

/**
 * The ids sent out are one higher than the places here, which `in` uses, so a new name belongs at
 * the end unless the templates are changed too.
 */
const CATEGORIES = ['Animals', 'Patterns', 'Summer', 'Kids'];

interface Template {
  name: string;
  /** Places in the list of categories. */
  in: number[];
  /** In millimetres, from the back to the front. */
  shapes: Shape[];
}

/**
 * A template's id is its place plus one, so reordering changes the ids. In Gingham the colour is
 * chosen by odd column plus odd row: index 0 gives 0, index 1 gives 1, and index 6, in column 1
 * and row 1, gives 2.
 */
const TEMPLATES: Template[] = [
  {
    name: 'Bear',
    in: [0, 3],
    shapes: [
      circle(22, 22, 16, 0x8a5a3b),
      circle(78, 22, 16, 0x8a5a3b),
      circle(50, 50, 42, 0xa9714b),
      circle(50, 64, 20, 0xf2d7b8),
      circle(34, 42, 5, 0x1a1a1e),
      circle(66, 42, 5, 0x1a1a1e),
      circle(50, 58, 6, 0x1a1a1e),
    ],
  },
  {
    name: 'Chick',
    in: [0, 3],
    shapes: [
      circle(50, 52, 42, 0xffd23f),
      circle(36, 42, 5, 0x1a1a1e),
      circle(64, 42, 5, 0x1a1a1e),
      rect(44, 50, 12, 8, 0xff7b00),
      circle(20, 62, 8, 0xffb3a7),
      circle(80, 62, 8, 0xffb3a7),
    ],
  },
  {
    name: 'Sunset',
    in: [2],
    shapes: [
      circle(50, 50, 46, 0xff7b3a),
      ...times(5, index => rect(0, 54 + index * 9, 100, 2 + index * 1.2, 0xffffff)),
    ],
  },
  {
    name: 'Beach ball',
    in: [2, 3],
    shapes: [0xe63946, 0xffffff, 0x1d7cf2, 0xffffff, 0xffd23f].map((colour, index) =>
      circle(50, 50, 46 - index * 9, colour),
    ),
  },
  {
    name: 'Gingham',
    in: [1],
    shapes: times(25, index =>
      rect(
        (index % 5) * 20,
        Math.floor(index / 5) * 20,
        20,
        20,
        [0xffffff, 0xff9aa2, 0xe5383b][((index % 5) % 2) + (Math.floor(index / 5) % 2)],
      ),
    ),
  },
  {
    name: 'Dots',
    in: [1],
    shapes: times(25, index =>
      circle(10 + (index % 5) * 20, 10 + Math.floor(index / 5) * 20, 6, [0x13b5b1, 0xffd23f, 0xff4b3e][index % 3]),
    ),
  },
  {
    name: 'Robot',
    in: [3],
    shapes: [
      rect(47, 4, 6, 14, 0x5c6672),
      circle(50, 6, 6, 0xe63946),
      rect(18, 18, 64, 44, 0x7cc8ff),
      circle(36, 38, 8, 0xffffff),
      circle(64, 38, 8, 0xffffff),
      circle(36, 38, 4, 0x14213d),
      circle(64, 38, 4, 0x14213d),
      rect(36, 51, 28, 5, 0x14213d),
      rect(28, 66, 44, 30, 0x5aa9ff),
    ],
  },
];

/**
 * Without the padding 0x00befe would come out as `#befe`, a different colour.
 */
const hex = (colour: number) => `#${colour.toString(16).padStart(6, '0')}`;

/**
 * Circles are drawn as rectangles whose corner radius is half their width. Later shapes cover
 * earlier ones, so the order of the list matters.
 */
const coverOf = ({ shapes }: Template) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="240" viewBox="0 0 100 100">${shapes
    .map(
      ([kind, x, y, width, height, colour]) =>
        `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${kind === 'CIRCLE' ? width / 2 : 0}" fill="${hex(colour)}"/>`,
    )
    .join('')}</svg>`;

/**
 * Here the colour stays a number, unlike in the cover, and `zOrder` counts from 1 at the back.
 */
const projectOf = ({ name, shapes }: Template) => {
  const layerTag = '#00befe';
  const displays = shapes.map(([type, x, y, width, height, color], index) => ({
    id: `template-${index}`,
    type,
    x,
    y,
    width,
    height,
    scale: { x: 1, y: 1 },
    angle: 0,
    zOrder: index + 1,
    layerTag,
    layerColor: layerTag,
    isFill: true,
    isClosePath: true,
    visible: true,
    fill: { paintType: 'color', visible: true, color, alpha: 1 },
    stroke: { paintType: 'color', visible: false, color, alpha: 1, width: 0 },
  }));
  return { canvas: [{ id: 'template', title: name, displays }] };
};

/** The library of ready-made drawings for garments. */
export const offerTemplates = (simulator: ServiceSimulator): void => {
  const find = (id: string | undefined) => {
    // Text that is no number, 0 and ids past the end all find nothing and end in the failure
    // below, whose 404 travels as the code in the envelope.
    const template = TEMPLATES[Number(id) - 1];
    if (!template) throw new ServiceFailure(404, 'no such template');
    return template;
  };
  const path = '/community/v2/kvx';
  // The first prefix also covers `templates` and `templateCategories`, so one fault reaches all
  // routes here.
  simulator
    .family('templates', `${path}/template`, '/templates/')
    .on('GET', `${path}/templateCategories`, () => ({
      list: CATEGORIES.map((name, index) => ({ id: index + 1, name })),
    }))
    .on('POST', `${path}/templates`, ({ body }) => {
      // No categories means all templates.
      const wanted = (body.templateCategoryIds ?? []) as number[];
      // Ids are given before filtering, so they stay true to the full list: category 3 yields the
      // templates 3 and 4, not 1 and 2.
      const list = TEMPLATES.map((template, index) => ({
        id: index + 1,
        name: template.name,
        cover: `${simulator.address}/templates/${index + 1}.svg`,
        isWanted: wanted.length === 0 || template.in.some(category => wanted.includes(category + 1)),
      }));
      return { list: list.filter(({ isWanted }) => isWanted) };
    })
    .on('GET', `${path}/template/:id`, (_, { id }) => {
      // Called only to fail on an unknown id before an address is given out.
      find(id);
      return { file: `${simulator.address}/templates/${id}.kvx` };
    })
    .on('GET', '/templates/:id.svg', (_, { id }) => new Reply(coverOf(find(id)), 'image/svg+xml'))
    .on('GET', '/templates/:id.kvx', (_, { id }) => new Reply(JSON.stringify(projectOf(find(id))), 'application/json'));
};
