import type { Random } from './random';

const COLOURS = ['red', '#0a7', 'rgb(20, 60, 200)', 'orange', 'black', '#8000ff'];
const PAGE = 100;

/** An SVG drawing put together from what drawing programs write. */
export function randomDrawing(random: Random): string {
  const definitions: string[] = [];
  const number = (from: number, to: number) => random.between(from, to).toFixed(1);
  const define = (write: (id: string) => string) => {
    const id = `d${definitions.length}`;
    definitions.push(write(id));
    return `url(#${id})`;
  };
  const place = () => `${number(5, 70)} ${number(5, 70)}`;
  const transform = () =>
    random.pick([
      `translate(${place()})`,
      `rotate(${number(-40, 40)} 50 50)`,
      `scale(${number(0.6, 1.3)})`,
      `scale(${number(0.6, 1.2)} ${number(0.6, 1.2)})`,
      `translate(${number(0, 20)}) skewX(${number(-20, 20)})`,
      'matrix(-1 0 0 1 100 0)',
    ]);

  const outline = (): string => {
    const [x, y, width, height] = [number(0, 60), number(0, 60), number(15, 40), number(15, 40)];
    return random.pick([
      `<rect x="${x}" y="${y}" width="${width}" height="${height}"`,
      `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${number(1, 8)}"`,
      `<circle cx="${x}" cy="${y}" r="${number(8, 30)}"`,
      `<ellipse cx="${x}" cy="${y}" rx="${number(8, 30)}" ry="${number(8, 30)}"`,
      `<polygon points="${x},${y} ${place()} ${place()} ${place()}"`,
      `<polyline points="${x},${y} ${place()} ${place()}"`,
      `<line x1="${x}" y1="${y}" x2="${number(40, 95)}" y2="${number(40, 95)}"`,
      `<path d="M${x} ${y}C${place()} ${place()} ${place()}S${place()} ${place()}${random.pick(['', 'z'])}"`,
      `<path d="M${x} ${y}h30v30h-30zm8 8h14v14h-14z"`,
    ]);
  };

  const gradient = () =>
    define(id => {
      const stops = [0, random.between(0.3, 0.7), 1].map(
        offset =>
          `<stop offset="${offset}" stop-color="${random.pick(COLOURS)}" stop-opacity="${random.pick([1, 1, 0.4])}"/>`,
      );
      const units = random.chance() ? 'gradientUnits="userSpaceOnUse" ' : '';
      const far = units ? PAGE : 1;
      const turned = random.chance(0.3) ? `gradientTransform="rotate(${number(-40, 40)})"` : '';
      return random.chance(0.6)
        ? `<linearGradient id="${id}" ${units}${turned} x1="0" y1="0" x2="${far}" y2="${random.pick([0, far])}">${stops.join('')}</linearGradient>`
        : `<radialGradient id="${id}" ${units}${turned} cx="${far / 2}" cy="${far / 2}" r="${far / 2}">${stops.join('')}</radialGradient>`;
    });
  const pattern = () =>
    define(
      id =>
        `<pattern id="${id}" width="6" height="6" patternUnits="userSpaceOnUse"><circle cx="3" cy="3" r="2"/></pattern>`,
    );
  const paint = (): string => {
    const kind = random.next();
    if (kind < 0.2) return gradient();
    if (kind < 0.25) return pattern();
    if (kind < 0.35) return random.pick(['none', 'transparent', 'rgba(200, 0, 0, 0)', 'url(#nothing) green']);
    return kind < 0.45 ? random.pick(['#ff000080', 'rgba(0, 90, 200, .5)']) : random.pick(COLOURS);
  };

  const clip = () =>
    define(id => {
      const inBox = random.chance(0.3);
      const shape = inBox
        ? `<circle cx=".5" cy=".5" r="${number(0.3, 0.6)}" transform="translate(.1)"/>`
        : `${outline()} clip-rule="${random.pick(['nonzero', 'evenodd'])}"/>`;
      return `<clipPath id="${id}" ${inBox ? 'clipPathUnits="objectBoundingBox"' : ''}>${shape}</clipPath>`;
    });
  const mask = () =>
    define(id => {
      const isAlpha = random.chance(0.4);
      const type = isAlpha ? 'style="mask-type:alpha"' : '';
      return `<mask id="${id}" ${type}><g fill="${isAlpha ? 'blue' : 'white'}">${outline()}/></g></mask>`;
    });

  const looks = (): string => {
    const parts = [`fill="${paint()}"`];
    if (random.chance(0.6)) parts.push(`stroke="${paint()}" stroke-width="${number(1, 7)}"`);
    if (random.chance(0.25)) parts.push(`stroke-dasharray="${random.pick(['6', '8 3', '9 3 2'])}"`);
    if (random.chance(0.3)) parts.push(`stroke-linecap="${random.pick(['round', 'square'])}"`);
    if (random.chance(0.2)) parts.push(`opacity="${number(0.3, 0.9)}"`);
    if (random.chance(0.2)) parts.push(`fill-rule="evenodd"`);
    if (random.chance(0.1)) parts.push(`paint-order="stroke"`);
    if (random.chance(0.2)) parts.push(`clip-path="${clip()}"`);
    if (random.chance(0.1)) parts.push(`mask="${mask()}"`);
    if (random.chance(0.4)) parts.push(`transform="${transform()}"`);
    return parts.join(' ');
  };

  const text = (): string => {
    const [x, y] = [number(2, 40), number(15, 90)];
    const font = `font-size="${number(7, 14)}" font-family="Lato" fill="${random.pick(COLOURS)}"`;
    const attributes = random.pick([
      `x="${x}" text-anchor="${random.pick(['start', 'middle', 'end'])}"`,
      `x="${x}" dominant-baseline="${random.pick(['middle', 'central', 'hanging'])}"`,
      `x="${x}" word-spacing="4"`,
      `x="${x}" letter-spacing="2"`,
      `x="${x}" textLength="70"`,
      `x="${x} 50 60 75"`,
      `x="${x}" xml:space="preserve"`,
    ]);
    return `<text y="${y}" ${font} ${attributes}>Ham  on<tspan font-size="9" dy="3"> rye</tspan></text>`;
  };
  const curvedText = (): string => {
    const path = define(id => `<path id="${id}" d="M5 60Q30 ${number(0, 40)} 60 50T98 60"/>`).slice(4, -1);
    return `<text font-size="10" font-family="Lato"><textPath href="${path}">Along the way</textPath></text>`;
  };
  const picture = (): string => {
    const content = '<rect width="40" height="20" fill="red"/><rect width="20" height="10" fill="blue"/>';
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20">${content}</svg>`;
    const fit = random.pick(['', 'none', 'xMinYMin', 'xMaxYMax slice', 'xMidYMid slice']);
    const address = `data:image/svg+xml,${encodeURIComponent(drawing)}`;
    return `<image x="${number(0, 50)}" y="${number(0, 50)}" width="40" height="35" preserveAspectRatio="${fit}" href="${address}"/>`;
  };
  const frame = (content: string): string =>
    random.chance()
      ? `<svg x="20" y="20" width="60" height="50" viewBox="10 10 ${number(40, 90)} 60">${content}</svg>`
      : `<symbol id="s${definitions.length}" viewBox="0 0 60 60">${content}</symbol><use href="#s${definitions.length}" x="10" width="70" height="60"/>`;

  const part = (depth: number): string => {
    const kind = random.next();
    if (kind < 0.08) return text();
    if (kind < 0.11) return curvedText();
    if (kind < 0.15) return picture();
    if (kind < 0.2 && depth < 2) return frame(part(depth + 1));
    if (kind < 0.35 && depth < 2) {
      const own = random.pick([
        `transform="${transform()}"`,
        `clip-path="${clip()}"`,
        `fill="${random.pick(COLOURS)}"`,
        'opacity=".5"',
      ]);
      return `<g ${own}>${part(depth + 1)}${part(depth + 1)}</g>`;
    }
    return `${outline()} ${looks()}/>`;
  };
  const parts = Array.from({ length: 1 + random.below(3) }, () => part(0));
  const size = `width="${PAGE}" height="${PAGE}" viewBox="0 0 ${PAGE} ${PAGE}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><defs>${definitions.join('')}</defs>${parts.join('')}</svg>`;
}
