/*
 * Checks the way from DXF text to SVG, with drawings built from group codes by `entity`, `line`
 * and `write`. `convert` boils the result down to size, path data and omitted counts, while some
 * cases call `preprocess` or `decodeDxf` directly. Expected paths are in millimetres, moved to the
 * origin and with y running downwards, so what lies lowest in the drawing has the largest y. What
 * can't be drawn is expected as a count in `omitted`, not as an error.
 */
import { describe, expect, it } from 'vitest';
import { decodeDxf } from './decode-dxf';
import { DxfSvgConverter } from './dxf-to-svg';
import { preprocess } from './preprocess';
import { entity, line, write, type Group } from './testing/write-dxf';

/**
 * An empty SVG has no width or height; `round` then falls back to an empty text and the size
 * becomes [0, 0].
 */
const convert = (text: string) => {
  const { svg, omitted } = new DxfSvgConverter().parse(text);
  const [, width, height] = /width="([\d.]+)mm" height="([\d.]+)mm"/.exec(svg) ?? [];
  // Only numbers with a decimal point are touched: 4.47214 becomes 4.472, and 10.0000001 becomes
  // 10.
  const round = (text = '') => text.replace(/\d+\.\d+/g, number => String(Number(Number(number).toFixed(3))));
  return {
    size: [width, height].map(text => Number(round(text))),
    paths: [...svg.matchAll(/ d="([^"]*)"/g)].map(([, d]) => round(d)),
    svg,
    omitted,
  };
};

describe('a DXF drawing', () => {
  // The line spans 2 by 1 units, so a scale of 25.4 gives a page of 50.8 by 25.4. Kinds 0 and 99
  // are expected to count as millimetres.
  it.each([
    [1, 25.4],
    [4, 1],
    [5, 10],
    [10, 914.4],
    [0, 1],
    [99, 1],
  ])('in units of kind %i is drawn in millimetres', (units, scale) => {
    const header: Group[] = [
      [9, '$INSUNITS'],
      [70, units],
    ];
    // Far from the origin, and turned upwards.
    expect(convert(write(line(20_000, 20_000, 20_002, 20_001), { header }))).toMatchObject({
      size: [2 * scale, scale],
      paths: [`M0,${scale}L${2 * scale},0`],
    });
  });

  // A bulge of 1 over a chord of 10 gives the radius 10 * (1 + 1) / 4 = 5 and a half circle. A
  // bulge of -2 over a chord of 8 gives 8 * (1 + 4) / 8 = 5 again, but takes the large arc, which
  // rises 8 above its chord. The sweep flags are the reverse of those that `addBulged` sets,
  // because y is turned over.
  it.each([
    [
      'a half circle',
      entity('LWPOLYLINE', [90, 2], [10, 0], [20, 0], [42, 1], [10, 10], [20, 0]),
      [10, 5],
      'M0,0A5,5 0,0,0 10,0',
    ],
    [
      'more than that, as older files write it',
      [
        ...entity('POLYLINE', [66, 1]),
        ...entity('VERTEX', [10, 0], [20, 0], [42, -2]),
        ...entity('VERTEX', [10, 8], [20, 0]),
        ...entity('SEQEND'),
      ],
      [10, 8],
      'M1,8A5,5 0,1,1 9,8',
    ],
    ['a whole circle', entity('CIRCLE', [10, 50], [20, 50], [40, 5]), [10, 10], 'M10,5A5,5 0,0,0 0,5A5,5 0,0,0 10,5Z'],
    [
      'an arc seen from behind',
      entity('ARC', [10, 0], [20, 0], [40, 5], [50, 0], [51, 90], [210, 0], [220, 0], [230, -1]),
      [5, 5],
      'M0,5A5,5 -180,0,1 5,0',
    ],
    [
      'a curve of the third degree',
      entity(
        'SPLINE',
        [71, 3],
        ...[0, 0, 0, 0, 1, 1, 1, 1].map(knot => [40, knot] as Group),
        ...[
          [10, 0],
          [20, 0],
          [10, 0],
          [20, 10],
          [10, 10],
          [20, 10],
          [10, 10],
          [20, 0],
        ].map(group => group as unknown as Group),
      ),
      [10, 7.5],
      'M0,7.5C0,-2.5 10,-2.5 10,7.5',
    ],
    [
      'a hatch, without the seed points behind it',
      entity(
        'HATCH',
        ...([
          [91, 1],
          [92, 1],
          [93, 3],
          [72, 1],
          [10, 0],
          [20, 0],
          [11, 10],
          [21, 0],
          [72, 1],
          [10, 10],
          [20, 0],
          [11, 10],
          [21, 5],
        ] as Group[]),
        ...([
          [72, 1],
          [10, 10],
          [20, 5],
          [11, 0],
          [21, 0],
          [97, 0],
          [75, 0],
          [98, 1],
          [10, 99],
          [20, 99],
        ] as Group[]),
      ),
      [10, 5],
      'M0,5L10,5L10,0L0,5Z',
    ],
  ] as [string, Group[], number[], string][])('shows %s', (_name, entities, size, d) => {
    // The size follows the curve and not its control points: the spline reaches only 7.5, though
    // its handles lie at 10. Seed points at 99 would stretch the hatch if they were read as edges.
    expect(convert(write(entities))).toMatchObject({ size, paths: [d] });
  });

  // The end at 45 degrees is a direction, where x equals y: on an ellipse of 10 by 5 that is
  // (4.472, 4.472). Taken as a parameter it would give (7.071, 3.536), and the next edge would no
  // longer join.
  it('ends the curved edge of a hatch in the direction that the file gives', () => {
    const ellipse: Group[] = [[72, 3], [10, 0], [20, 0], [11, 10], [21, 0], [40, 0.5], [50, 0], [51, 45], [73, 1]]; // prettier-ignore
    const lines: Group[] = [[72, 1], [10, 4.472], [20, 4.472], [11, 0], [21, 0], [72, 1], [10, 0], [20, 0], [11, 10], [21, 0]]; // prettier-ignore
    const { paths } = convert(write(entity('HATCH', [91, 1], [92, 1], [93, 3], ...ellipse, ...lines)));
    expect(paths).toEqual(['M10,4.472A10,5 0,0,0 4.472,0L0,4.472L10,4.472Z']);
  });

  it('places blocks, and leaves out and counts what is missing or can’t be drawn', () => {
    // The block inserts itself under another spelling, which must end as one omitted BLOCK instead
    // of recursing for ever.
    const blocks = [
      ...entity('BLOCK', [2, 'Arm'], [10, 1], [20, 0]),
      ...line(1, 0, 3, 0),
      ...entity('INSERT', [2, 'ARM']),
      ...entity('ENDBLK'),
    ];
    // From the base point (1, 0) the block's line is 2 long; scaled by 2 and turned by 90 degrees,
    // it rises from (10, 0) to (10, 4). The unknown name is the second omitted BLOCK.
    const entities = [
      ...entity('INSERT', [2, 'arm'], [10, 10], [20, 0], [50, 90], [41, 2]),
      ...entity('INSERT', [2, 'gone']),
      ...entity('TEXT', [1, 'A']),
      ...entity('TEXT', [1, 'B']),
      ...line(0, 0, 10, 0),
    ];
    expect(convert(write(entities, { blocks }))).toMatchObject({
      paths: ['M10,4L10,0', 'M0,4L10,4'],
      omitted: { BLOCK: 2, TEXT: 2 },
    });
  });

  it('takes colours from layers and leaves out hidden ones', () => {
    // A negative colour hides the layer, so the line on `Off` leaves no stroke. Layer names match
    // whatever their case.
    const layer = (name: string, color: number) => entity('LAYER', [2, name], [62, color]);
    const { svg } = convert(
      write([...line(0, 0, 1, 0, [8, 'Cut']), ...line(0, 0, 2, 0, [8, 'Off']), ...line(0, 0, 1, 1, [62, 7])], {
        tables: [...layer('CUT', 1), ...layer('OFF', -3)],
      }),
    );
    expect(svg.match(/stroke:#\w+/g)).toEqual(['stroke:#ff0000', 'stroke:#000000']);
  });

  it.each([
    ['off', [62, -1], 1],
    ['frozen', [70, 1], 0],
  ] as [string, Group, number][])('shows of a block on a layer that is %s what others would', (_, look, count) => {
    // The first line names no layer and goes by that of the insert, so it vanishes in both cases.
    // The one on CUT stays when the insert's layer is off, but not when it is frozen.
    const inside = [...line(0, 0, 5, 0), ...line(0, 0, 9, 0, [8, 'CUT'])];
    const blocks = [...entity('BLOCK', [2, 'B']), ...inside, ...entity('ENDBLK')];
    const tables = entity('LAYER', [2, 'NOTES'], look);
    const label = [...entity('ATTRIB', [1, 'A'], [8, 'NOTES']), ...entity('SEQEND')];
    const entities = [...entity('INSERT', [2, 'B'], [8, 'Notes'], [66, 1]), ...label];
    const { paths, omitted } = convert(write(entities, { blocks, tables }));
    expect([paths, omitted]).toEqual([['M0,0L9,0'].slice(0, count), {}]);
  });

  it('keeps circles whose ends miss each other by less than is written, and the place of those with a gap', () => {
    // With radius 5, an end at 359.9999999 leaves a gap of about 0.00000001, below `SMALLEST_GAP`,
    // and the circle is closed. At 359.99 the gap is about 0.0009: the arc stays open but is
    // written in two halves, which hold its centre in place.
    const arc = (end: number) => entity('ARC', [10, 5], [20, 5], [40, 5], [50, 0], [51, end]);
    const [whole] = convert(write(arc(359.999_999_9))).paths;
    expect(whole).toBe('M10,5A5,5 0,0,0 0,5A5,5 0,0,0 10,5Z');
    expect(convert(write(arc(359.99)))).toMatchObject({ size: [10, 10], omitted: {} });
    // The radius is about 0.001 * 20000 / 4 = 5, so `addBulged` has to split the arc at a middle
    // point 10 away from its ends.
    const nearly = entity('LWPOLYLINE', [90, 2], [10, 0], [20, 0], [42, 20_000], [10, 0.001], [20, 0]);
    expect(convert(write(nearly)).size).toEqual([10, 10]);
  });

  it('draws line types as dashes, those of layers and blocks too', () => {
    // Positive lengths are dashes, negative ones gaps and zero a dot; `$LTSCALE` doubles them all,
    // so 3 and -1 become 6,2. In the block, the insert's scale doubles them once more to 12,4.
    const lineType = (name: string, ...lengths: number[]) =>
      entity('LTYPE', [2, name], ...lengths.map((length): Group => [49, length]));
    const blocks = [...entity('BLOCK', [2, 'B']), ...line(0, 0, 9, 0, [6, 'ByBlock']), ...entity('ENDBLK')];
    const { svg } = convert(
      write(
        [
          ...line(0, 0, 9, 9, [6, 'Dashed']),
          ...line(0, 0, 9, 0, [8, 'Fold']),
          ...line(0, 0, 9, 0, [8, 'Fold'], [6, 'CONTINUOUS']),
          ...entity('INSERT', [2, 'B'], [6, 'DASHED'], [41, 2], [42, 2]),
        ],
        {
          header: [
            [9, '$LTSCALE'],
            [40, 2],
          ],
          tables: [
            ...lineType('DASHED', 3, -1),
            ...lineType('DOTS', 0, -1.5),
            ...lineType('CONTINUOUS'),
            ...entity('LAYER', [2, 'Fold'], [62, 1], [6, 'Dots']),
          ],
          blocks,
        },
      ),
    );
    // The group stays undefined for a path without dashes. It matches only while `style` is the
    // first attribute and the dashes come last in it.
    expect([...svg.matchAll(/<path style="[^"]*?(?:dasharray:([\d.,]+))?"/g)].map(([, dashes]) => dashes)).toEqual([
      '6,2',
      '0,3',
      undefined,
      '12,4',
    ]);
  });

  // A dot on the line can't be told from it, so look 0 counts only the point at (5, 0). Look 1
  // shows nothing, and look 3 shows both.
  it.each([
    [0, 1],
    [1, undefined],
    [3, 2],
  ])('names the points that one sees when they look like %i', (look, count) => {
    const header: Group[] = [
      [9, '$PDMODE'],
      [70, look],
    ];
    // The first is a dot at the end of a line.
    const points = [9, 5].flatMap(x => entity('POINT', [10, x], [20, x === 9 ? 3 : 0]));
    const text = write([...line(0, 0, 9, 3), ...points], { header });
    const omitted = count ? { POINT: count } : {};
    expect(convert(text).omitted).toEqual(omitted);
    // `passedOver` counts points without regard to lines, so `omittedByPackage` must take their
    // number from `DxfSvgConverter`.
    expect(preprocess({ text, options: { parser: 'new' } }).omitted).toEqual(omitted);
  });

  it('names what has a point that is nowhere', () => {
    const broken = entity('LWPOLYLINE', [10, 0], [20, 0], [10, '1.#QNAN'], [20, 5], [10, 9], [20, 9]);
    const text = write([...line(0, 0, 9, 3), ...broken]);
    const { svg, omitted } = preprocess(text);
    expect(omitted).toEqual({ LWPOLYLINE: 1 });
    expect(svg).not.toContain('NaN');
    // `NO_NUMBER` finds the broken value and keeps the drawing from the package, so both calls
    // give the same SVG.
    expect(preprocess({ text, options: { parser: 'new' } }).svg).toBe(svg);
  });

  it('names blocks of which only a part was to be seen', () => {
    const blocks = [...entity('BLOCK', [2, 'B']), ...line(0, 0, 9, 9), ...entity('ENDBLK')];
    const inserts = ['A1', 'A2', 'A3'].flatMap(handle => entity('INSERT', [5, handle], [2, 'B']));
    // The filter hangs on the insert by a chain of handles: A1 owns dictionary A10, that leads to
    // A11, and that to the filter A12. Group 71 switches it on, so only A1 counts; A3 has no
    // filter.
    const clip = (owner: string, isOn: number) => [
      ...entity('DICTIONARY', [5, `${owner}0`], [330, owner], [3, 'ACAD_FILTER'], [360, `${owner}1`]),
      ...entity('DICTIONARY', [5, `${owner}1`], [330, `${owner}0`], [3, 'SPATIAL'], [360, `${owner}2`]),
      ...entity('SPATIAL_FILTER', [5, `${owner}2`], [330, `${owner}1`], [70, 2], [71, isOn]),
    ];
    const text = write(inserts, { blocks, objects: [...clip('A1', 1), ...clip('A2', 0)] });
    expect(preprocess(text).omitted).toEqual({ clip: 1 });
    expect(preprocess({ text, options: { parser: 'new' } }).omitted).toEqual({ clip: 1 });
  });

  it('ends where a hatch names more than it has', () => {
    // Each count asks for a thousand million items, but `#list` stops as soon as a read leaves its
    // place unchanged. Here one knot and no points are found, which makes no curve.
    const edges: Group[] = [[91, 1e9], [92, 1], [93, 1e9], [72, 4], [94, 3], [95, 1e9], [96, 1e9], [40, 0]]; // prettier-ignore
    const polyline: Group[] = [[91, 1e9], [92, 2], [72, 0], [73, 1], [93, 1e9], [10, 0], [20, 0], [10, 9], [20, 0], [10, 9], [20, 9]]; // prettier-ignore
    expect(convert(write(entity('HATCH', ...edges))).omitted).toEqual({ HATCH: 1 });
    // The three points that are there still make a contour.
    expect(convert(write(entity('HATCH', ...polyline))).size).toEqual([9, 9]);
  });

  it('that holds only texts is an empty page, so that they can be named', () => {
    expect(convert(write(entity('TEXT', [10, 0], [20, 0], [1, 'Hello'])))).toMatchObject({
      size: [1, 1],
      omitted: { TEXT: 1 },
    });
    // Without any entities there is nothing to name, so not even a blank page is expected.
    expect(convert(write([])).svg).toBe('');
  });

  it('is read in the code that it names, unless it is UTF-8', () => {
    const text = write([], {
      header: [
        [9, '$DWGCODEPAGE'],
        [3, 'ANSI_1251'],
        [9, '$CLAYER'],
      ],
    });
    // In UTF-8, 0xc4 must be followed by a continuation byte, which 0xe0 is not, so the named code
    // page has to decide.
    const old = new Uint8Array([...new TextEncoder().encode(text), 0xc4, 0xe0]);
    expect(decodeDxf(old.buffer)).toBe(`${text}Да`);
    expect(decodeDxf(new TextEncoder().encode(`${text}Да`).buffer)).toBe(`${text}Да`);
  });

  it('fails when the text is none', () => {
    // Unlike a drawing without entities, which gives an empty SVG, text without DXF structure is
    // an error.
    expect(() => preprocess('hello\nworld')).toThrow('no DXF drawing');
  });
});
