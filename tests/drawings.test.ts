import { readdirSync, readFileSync } from 'node:fs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { preprocess } from '@/io/dxf/preprocess';
import type { DrawingTools } from './helpers/drawings-in-page';
import { RECTANGLES } from './helpers/drawings-of-programs';
import { type ModulePage, openModulePage } from './helpers/module-page';
import { inRandomRounds } from './helpers/random';
import { randomDrawing } from './helpers/random-drawing';

let opened: ModulePage;
beforeAll(async () => {
  opened = await openModulePage('tests/helpers/drawings-in-page.ts');
});
afterAll(() => opened?.close());

const inPage = <T, A>(run: (tools: DrawingTools, value: A) => T | Promise<T>, value?: A) =>
  opened.page.evaluate(`(${run.toString()})(window, ${JSON.stringify(value)})`) as Promise<T>;

const readDxf = (text: string, parser: string): { res: string; unitScale?: number } =>
  preprocess({ text, options: { parser, precision: 0.01 } });

const page = (content: string, attributes = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="200" height="150" ${attributes}>${content}</svg>`;

/** Ten thousand points around the middle of a page. */
const coast = Array.from({ length: 10_000 }, (_, i) => {
  const angle = (i / 5000) * Math.PI;
  const reach = 60 + 6 * Math.sin(9 * angle) + Math.sin(i * i);
  return `${(100 + reach * Math.cos(angle)).toFixed(3)} ${(75 + reach * Math.sin(angle)).toFixed(3)}`;
});
const slantingLines = Array.from({ length: 60 }, (_, i) => `<path d="M${i * 4} 0l-40 150"/>`).join('');

const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"><path d="M0 0h100v50h-100z" fill="#f80"/><path d="M0 0h50v25h-50z" fill="#080"/></svg>',
)}`;

/** Pixels, of up to 128 × 128: letters lie a little otherwise in each size. */
const MOST_DIFFERENT = 20;

it.each(
  Object.entries({
    shapes: page(`<rect x="10" y="10" width="40" height="30" fill="red"/><circle cx="90" cy="30" r="20" fill="#0a0"/>
      <ellipse cx="150" cy="30" rx="30" ry="15" fill="blue" stroke="black" stroke-width="4"/>
      <rect x="10" y="60" width="50" height="40" rx="10" ry="5"/><polygon points="80,60 120,60 100,100" fill="orange"/>
      <polyline points="130,60 150,100 170,60" fill="none" stroke="purple" stroke-width="5"/>
      <line x1="10" y1="120" x2="190" y2="130" stroke="teal" stroke-width="6" stroke-linecap="round"/>`),
    transforms:
      page(`<g transform="translate(100 75) rotate(45)"><rect x="-30" y="-20" width="60" height="40" fill="none"
      stroke="red" stroke-width="6"/><g transform="scale(-1 2) skewX(10)"><path d="M0 0h20v10h-20z" fill="blue"/></g></g>
      <path transform="scale(4)" d="M2 2h10" stroke="black" stroke-width="2"/>`),
    'styles and classes':
      page(`<style>.a{fill:#c0f;stroke:none} #b rect{fill:lime} @media print{rect{fill:black}}</style>
      <rect class="a" width="60" height="60"/><g id="b"><rect x="70" width="60" height="60"/></g>
      <g style="fill:navy;opacity:.5"><rect x="140" width="50" height="60" style="opacity:.5"/></g>
      <g visibility="hidden"><rect y="70" width="80" height="70"/><rect visibility="visible" x="100" y="70" width="80" height="70" fill="brown"/></g>
      <g display="none"><rect width="200" height="150"/></g>`),
    'names that sound like addresses':
      page(`<defs><g id="image1"><path d="M0 0h60v60h-60z"/></g><clipPath id="import"><circle cx="30" cy="30" r="30"/></clipPath></defs>
      <style>.curl{fill:green}</style><use href="#image1" class="curl"/><use href="#image1" x="80" clip-path="url(#import)" fill="red"/>`),
    references:
      page(`<defs><g id="g"><rect width="20" height="20"/></g><symbol id="s" viewBox="0 0 10 10"><circle cx="5" cy="5" r="5"/></symbol></defs>
      <use href="#g" x="10" y="10" fill="red"/><use xlink:href="#g" transform="translate(50 10) scale(2)" fill="green"/>
      <a href="https://example.com"><use href="#s" x="100" y="10" width="60" height="60" fill="blue"/></a>
      <svg x="10" y="80" width="100" height="50" viewBox="0 0 50 50"><rect width="50" height="50" fill="tan"/></svg>`),
    clips:
      page(`<defs><clipPath id="c"><circle cx="50" cy="50" r="40"/></clipPath><clipPath id="all"><rect width="200" height="150"/></clipPath>
      <clipPath id="box" clipPathUnits="objectBoundingBox"><rect width=".5" height="1"/></clipPath></defs>
      <g clip-path="url(#all)"><rect width="90" height="60" fill="red" clip-path="url(#c)"/>
      <rect x="110" y="10" width="80" height="40" fill="blue" clip-path="url(#box)"/>
      <g clip-path="url(#c)" transform="translate(80 60)"><path d="M0 0h100v100h-100z" fill="green"/></g></g>`),
    'clips within clips':
      page(`<defs><circle id="o" cx="60" cy="60" r="50"/><clipPath id="round"><title>Round</title><use href="#o"/></clipPath>
      <clipPath id="half" clip-path="url(#round)"><path d="M0 0h60v150h-60z"/></clipPath><mask id="m" fill="white"><use href="#o"/></mask></defs>
      <rect width="200" height="150" fill="red" clip-path="url(#half)"/><g transform="translate(80 20)"><rect width="60" height="99" mask="url(#m)"/></g>`),
    'slanting lines within a long coast': page(
      `<clipPath id="c"><path d="M${coast.join(' ')}z"/></clipPath><g clip-path="url(#c)" stroke="navy" stroke-width="2">${slantingLines}</g>`,
    ),
    'lines below their areas':
      page(`<g stroke="blue" stroke-width="12" fill="red" paint-order="stroke"><path d="M20 20h60v60"/>
      <path d="M20 90h60v40z" stroke-dasharray="15"/><text x="100" y="70" font-family="Lato" font-size="50">am</text></g>
      <path d="M110 90h60v40z" fill="none" stroke="green" stroke-width="8" paint-order="stroke"/>`),
    'colours by variables, and the reader’s own language':
      page(`<style>:root{--main:#c00} .a{fill:var(--main)} .b{fill:var(--other, green)}</style><rect class="a" width="60" height="60"/>
      <rect class="b" x="80" width="60" height="60"/><switch><rect systemLanguage="xx" width="200" height="150"/>
      <circle systemLanguage="xx, en" cx="50" cy="100" r="30"/></switch>`),
    'texts that run down or to the left, or longer than their path':
      page(`<path id="p" d="M90 120h60" stroke="red"/><g font-family="Lato" font-size="30"><text x="20" y="5" writing-mode="vertical-rl">Down</text>
      <text x="60" y="5" style="writing-mode:vertical-rl;text-orientation:upright">Tall</text><text x="190" y="50" direction="rtl">left!</text>
      <text><textPath href="#p">far too long</textPath></text></g>`),
    'pictures that fill shapes':
      page(`<defs><pattern id="p" patternContentUnits="objectBoundingBox" width="1" height="1"><use xlink:href="#i" transform="scale(.01 .02)"/></pattern>
      <pattern id="q" patternUnits="userSpaceOnUse" x="100" y="80" width="100" height="50"><image width="100" height="50" href="${PICTURE}"/></pattern>
      <pattern id="box" width="100%" height="100%" viewBox="0 0 100 50" preserveAspectRatio="xMaxYMid slice"><image width="100" height="50" href="${PICTURE}"/></pattern>
      <pattern id="beside" width="50" height="25" x="-50" y="-25" patternUnits="userSpaceOnUse"><use xlink:href="#i" transform="scale(.5)"/></pattern>
      <image id="i" width="100" height="50" xlink:href="${PICTURE}"/><clipPath id="c"><path d="M0 0h60v70h-60z"/></clipPath></defs>
      <rect x="10" y="10" width="80" height="50" fill="url(#p)" stroke="navy" stroke-width="4" clip-path="url(#c)"/>
      <circle cx="150" cy="35" r="30" fill="url(#p)" transform="rotate(20 150 35)"/><path d="M100 80h90l-40 50z" fill="url(#q)"/>
      <rect x="5" y="80" width="30" height="30" fill="url(#box)"/><rect x="50" y="100" width="50" height="25" fill="url(#beside)"/>`),
    gradients:
      page(`<defs><linearGradient id="l"><stop stop-color="red"/><stop offset="1" stop-color="blue"/></linearGradient>
      <radialGradient id="r" href="#l" cx=".3"/></defs><rect width="90" height="140" fill="url(#l)"/><circle cx="150" cy="70" r="45" fill="url(#r)"/>`),
  }),
)('draws %s as the browser does', async (_name, svg) => {
  expect(await inPage(({ compareWithBrowser }, text) => compareWithBrowser(text), svg)).toMatchObject({
    different: expect.toSatisfy((pixels: number) => pixels < MOST_DIFFERENT),
    omitted: {},
  });
});

/** Names a drawing that differs without a word, and a word about nothing. */
async function expectTruth(svg: string, name = ''): Promise<void> {
  const seen = await inPage(({ compareWithBrowser }, text) => compareWithBrowser(text), svg);
  const { different, isFaintlyDifferent, omitted } = seen;
  const isNamed = Object.keys(omitted).length > 0;
  if (!isNamed && different > MOST_DIFFERENT) throw new Error(`${name} differs in ${different} pixels, unnamed`);
  if (isNamed && !isFaintlyDifferent)
    throw new Error(`${name} lacks nothing, but is said to: ${JSON.stringify(omitted)}`);
}

it('shows flags, emblems, logos and icons of others as the browser does, or says what is missing', async () => {
  const flags = 'node_modules/flag-icons/flags/4x3';
  const icons = 'node_modules/@tabler/icons/icons/outline';
  const { icons: logos, width: side } = JSON.parse(readFileSync('node_modules/@iconify-json/logos/icons.json', 'utf8'));
  type Source = readonly [names: string[], read: (name: string) => string];
  const sources: Source[] = [
    [readdirSync(flags), name => readFileSync(`${flags}/${name}`, 'utf8')],
    [readdirSync(icons), name => readFileSync(`${icons}/${name}`, 'utf8')],
    [
      Object.keys(logos),
      name => {
        const { body, width = side, height = side } = logos[name];
        return `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 ${width} ${height}">${body}</svg>`;
      },
    ],
  ];
  await inRandomRounds({ rounds: 120 }, (random, round) => {
    const [names, read] = sources[round % 3];
    const name = random.pick(names);
    return expectTruth(read(name), name);
  });
});

it('shows drawings of all features together as the browser does, or says what is missing', () =>
  inRandomRounds({ rounds: 50 }, random => expectTruth(randomDrawing(random))));

it('brings drawings in their true size, however their page gives it', async () => {
  const widthOf = (svg: string) =>
    inPage(async ({ openDrawing }, text) => (await openDrawing(text)).records[0].width!.toFixed(2), svg);
  const draw = (attributes: string, width: number) =>
    `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}><rect width="${width}" height="10"/></svg>`;
  const inkscape = 'xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" inkscape:version';
  const found: Record<string, string> = {};
  for (const [attributes, width] of [
    ['width="10cm" height="10cm"', 377.952756],
    ['width="144" height="20"', 72],
    [`width="144" height="20" ${inkscape}="1.2 (abc)"`, 96],
    [`width="144" height="20" ${inkscape}="0.91 r1"`, 72],
    ['width="50mm" height="50mm" viewBox="0 0 100 100"', 100],
    ['width="100mm" height="50mm" viewBox="0 0 100 100"', 100],
    ['viewBox="0 0 100 100"', 72],
    ['width="100%" height="100%" viewBox="0 0 100 100"', 72],
    ['width="100mm" height="50mm" viewBox="5 5 200 400" preserveAspectRatio="none"', 100],
    ['width="100mm" height="50mm" viewBox="0 0 100 100" preserveAspectRatio="xMidYMid slice"', 50],
  ] as const)
    found[attributes] = await widthOf(draw(attributes, width));
  const expected = '100.00 25.40 25.40 20.32 50.00 50.00 25.40 25.40 50.00 50.00';
  expect(Object.values(found).join(' ')).toBe(expected);
});

it.each(Object.entries(RECTANGLES))('brings 70 × 50 mm as such: %s', async (_program, text) => {
  const readers = text.startsWith('<') ? [{ res: text }] : ['old', 'new'].map(parser => readDxf(text, parser));
  for (const { res, unitScale } of readers) {
    const size = await inPage(
      async ({ openDrawing }, { svg, unitScale }) => {
        const { canvas } = await openDrawing(svg, { unitScale });
        const { width, height } = canvas.viewport.displayLayer.getLocalBounds();
        return { width, height };
      },
      { svg: res, unitScale },
    );
    expect(size).toEqual({ width: expect.closeTo(70, 3), height: expect.closeTo(50, 3) });
  }
});

it('lets no drawing run anything or ask for an address', async () => {
  const asked: string[] = [];
  const watch = (request: { url(): string }) => {
    if (request.url().includes('evil')) asked.push(request.url());
  };
  opened.page.on('request', watch);
  const evil = 'http://evil.example/x';
  const svg =
    page(`<script>window.hacked = 1</script><style>@import "${evil}.css"; rect { fill: url(${evil}#a); } @font-face { font-family: e; src: url(${evil}.ttf) }
    circle { mask-image: u\\72l(${evil}.png); fill: re\\64 }</style>
    <image href="${evil}.png" width="9" height="9"/><image xlink:href="file:///etc/passwd" width="9" height="9"/><use href="${evil}.svg#a"/>
    <rect width="50" height="50" onload="window.hacked = 2" style="background:url(${evil}.png)" filter="url(${evil}#f)"/>
    <foreignObject width="9" height="9"><img xmlns="http://www.w3.org/1999/xhtml" src="${evil}" onerror="window.hacked = 3"/></foreignObject>
    <animate attributeName="href" values="javascript:window.hacked = 4"/><circle r="9" font-family="e"/><text font-family="e">x</text>`);
  const seen = await inPage(async ({ openDrawing }, text) => {
    const { records, omitted } = await openDrawing(text);
    await new Promise(resolve => setTimeout(resolve, 300));
    return { types: records.map(({ type }) => type), omitted, hacked: (window as { hacked?: unknown }).hacked };
  }, svg);
  expect(asked).toEqual([]);
  expect(seen).toMatchObject({
    types: expect.arrayContaining(['RECT', 'CIRCLE']),
    omitted: { image: 2, foreignObject: 1 },
  });
  expect(seen.hacked).toBeUndefined();
  opened.page.off('request', watch);
});

it('ends references that lead to themselves or to millions of copies', async () => {
  const levels = Array.from({ length: 9 }, (_, i) => `<g id="l${i + 1}">${`<use href="#l${i}"/>`.repeat(10)}</g>`);
  const svg =
    page(`<defs><rect id="l0" width="9" height="9"/>${levels.join('')}<g id="me"><rect width="5" height="5"/><use href="#me"/></g></defs>
    <use href="#me"/><use href="#l9"/>`);
  const { count, lost } = await inPage(({ expandUses, parseSvg }, text) => {
    const root = parseSvg(text)!;
    const lost = expandUses(root);
    return { lost, count: root.querySelectorAll('rect').length };
  }, svg);
  expect(count).toBeGreaterThan(1000);
  expect(count).toBeLessThan(100_000);
  expect(lost).toBeGreaterThan(0);
});

it('cuts pictures with a mask, and lines where they leave a clip', async () => {
  const svg = page(`<clipPath id="c"><circle cx="20" cy="20" r="15"/></clipPath><g clip-path="url(#c)">
    <image width="40" height="40" href="data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=="/>
    <line x1="0" y1="20" x2="40" y2="20" stroke="red"/></g>`);
  const seen = await inPage(async ({ openDrawing, LASER }, text) => {
    const { records, omitted } = await openDrawing(text, { viewType: LASER });
    return { masked: records.map(({ mask }) => mask?.type), line: records[1].width! / records[0].width!, omitted };
  }, svg);
  expect(seen).toEqual({ masked: ['PATH', null], line: expect.closeTo(30 / 40), omitted: {} });
});

it('sets texts whose font is missing in the usual one, where they stood', async () => {
  const read = (font: string) =>
    inPage(
      async ({ openDrawing }, svg) =>
        (await openDrawing(svg)).records.map(({ type, text, x, y, width }) => ({ type, text, x, y, width })),
      page(`<path id="p" d="M10 60Q60 0 110 60" fill="none" stroke="red"/><g font-family="${font}"><text><textPath href="#p">Round</textPath></text>
        <text x="150" y="80" text-anchor="middle">Straight <tspan>on</tspan></text></g>`),
    );
  const found = await read('Nowhere Sans');
  expect(found.map(({ type }) => type).sort()).toEqual(['PATH', 'PATH', 'TEXT', 'TEXT']);
  expect(found).toEqual(await read('Lato'));
});

it('sets bold and slanted texts whose font is missing as such', async () => {
  const read = (font: string) =>
    inPage(
      async ({ openDrawing }, svg) => (await openDrawing(svg)).records.map(({ style }) => style.fontSubfamily),
      page(`<g font-family="${font}"><text y="30">Thin</text><text y="60" font-weight="700">Bold</text>
        <text y="90" font-style="italic">Slanted</text></g>`),
    );
  const found = await read('Nowhere Sans');
  expect(found).toEqual(await read('Lato'));
  expect(new Set(found).size).toBe(3);
});

it('names areas whose pattern it can’t show, also when that takes its look from another one', async () => {
  const omitted = await inPage(
    async ({ openDrawing }, svg) => (await openDrawing(svg)).omitted,
    page(`<defs><pattern id="stripes" width="2" height="1" patternUnits="userSpaceOnUse"><rect width="1" height="1"/></pattern>
      <pattern id="own" xlink:href="#stripes" patternTransform="scale(9)"/></defs><rect width="60" height="60" style="fill:url(#own)"/>`),
  );
  expect(omitted).toEqual({ pattern: 1 });
});

it('writes what it has read as it was', async () => {
  const svg =
    page(`<g transform="rotate(20)"><rect x="30" width="50" height="30" rx="5" fill="#102030" stroke="#aa0000" stroke-width="3"/></g>
    <path d="M100 20c10 20 40 20 40 60" fill="none" stroke="#00aa00" stroke-width="2"/><circle cx="60" cy="90" r="20" fill="#0000ff"/>
    <linearGradient id="l"><stop stop-color="#ff0000"/><stop offset="1" stop-color="#0000ff"/></linearGradient>
    <path d="M100 100h40l-10 30z" fill="url(#l)" stroke="#000000" stroke-width="2"/>`);
  const [first, second] = await inPage(async ({ openDrawing }, text) => {
    const write = async (drawing: string) => {
      const { canvas } = await openDrawing(drawing);
      return canvas.exportSVG({ frame: { box: 'viewport' } }).data;
    };
    const once = await write(text);
    return [once, await write(once)];
  }, svg);
  const plain = (text: string) =>
    text.replace(/obj-[\w-]+/g, 'id').replace(/-?\d+\.\d+/g, number => Number(number).toFixed(2));
  expect(plain(second)).toBe(plain(first));
});

it('brings stretched shapes with a line beside their edge back as they were', async () => {
  const seen = await inPage(async ({ openDrawing }, text) => {
    const { canvas } = await openDrawing(text);
    canvas.removeElements('all', false);
    const fill = { visible: true, color: 0xff0000, alpha: 0.5 };
    const stroke = { visible: true, color: 0x0000ff, width: 5, alignment: 1 };
    const size = { width: 40, height: 20, scale: { x: 2, y: 1 } };
    canvas.importDisplayJSON([{ type: 'CIRCLE', x: 10, y: 10, ...size, fill, stroke }]);
    const { records, omitted } = await openDrawing(canvas.exportSVG({ frame: { box: 'viewport' } }).data);
    return { omitted, shapes: records.map(({ width, height, fill, stroke }) => ({ width, height, fill, stroke })) };
  }, page('<rect width="9" height="9"/>'));
  expect(seen).toMatchObject({
    omitted: {},
    shapes: [
      {
        width: expect.closeTo(40),
        height: expect.closeTo(20),
        fill: { visible: true, color: 0xff0000, alpha: 0.5 },
        stroke: { visible: true, color: 0x0000ff, width: 5, alignment: 1 },
      },
    ],
  });
});
