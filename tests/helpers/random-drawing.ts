import type { Random } from './random';

const COLOURS = ['red', '#0a7', 'rgb(20, 60, 200)', 'orange', 'black', '#8000ff'];
const PAGE = 100;

class RandomDrawing {
  /** What its parts refer to. */
  private readonly definitions: string[] = [];

  constructor(private readonly random: Random) {}

  write(): string {
    const parts = Array.from({ length: 1 + this.random.below(3) }, () => this.part(0));
    const size = `width="${PAGE}" height="${PAGE}" viewBox="0 0 ${PAGE} ${PAGE}"`;
    return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><defs>${this.definitions.join('')}</defs>${parts.join('')}</svg>`;
  }

  private number(from: number, to: number): string {
    return this.random.between(from, to).toFixed(1);
  }

  /** Gives the address by which other parts name it. */
  private define(write: (id: string) => string): string {
    const id = `d${this.definitions.length}`;
    this.definitions.push(write(id));
    return `url(#${id})`;
  }

  private place(): string {
    return `${this.number(5, 70)} ${this.number(5, 70)}`;
  }

  private transform(): string {
    return this.random.pick([
      `translate(${this.place()})`,
      `rotate(${this.number(-40, 40)} 50 50)`,
      `scale(${this.number(0.6, 1.3)})`,
      `scale(${this.number(0.6, 1.2)} ${this.number(0.6, 1.2)})`,
      `translate(${this.number(0, 20)}) skewX(${this.number(-20, 20)})`,
      'matrix(-1 0 0 1 100 0)',
    ]);
  }

  private outline(): string {
    const [x, y, width, height] = [this.number(0, 60), this.number(0, 60), this.number(15, 40), this.number(15, 40)];
    return this.random.pick([
      `<rect x="${x}" y="${y}" width="${width}" height="${height}"`,
      `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${this.number(1, 8)}"`,
      `<circle cx="${x}" cy="${y}" r="${this.number(8, 30)}"`,
      `<ellipse cx="${x}" cy="${y}" rx="${this.number(8, 30)}" ry="${this.number(8, 30)}"`,
      `<polygon points="${x},${y} ${this.place()} ${this.place()} ${this.place()}"`,
      `<polyline points="${x},${y} ${this.place()} ${this.place()}"`,
      `<line x1="${x}" y1="${y}" x2="${this.number(40, 95)}" y2="${this.number(40, 95)}"`,
      `<path d="M${x} ${y}C${this.place()} ${this.place()} ${this.place()}S${this.place()} ${this.place()}${this.random.pick(['', 'z'])}"`,
      `<path d="M${x} ${y}h30v30h-30zm8 8h14v14h-14z"`,
    ]);
  }

  private gradient(): string {
    return this.define(id => {
      const stops = [0, this.random.between(0.3, 0.7), 1].map(
        offset =>
          `<stop offset="${offset}" stop-color="${this.random.pick(COLOURS)}" stop-opacity="${this.random.pick([1, 1, 0.4])}"/>`,
      );
      const units = this.random.chance() ? 'gradientUnits="userSpaceOnUse" ' : '';
      const far = units ? PAGE : 1;
      const turned = this.random.chance(0.3) ? `gradientTransform="rotate(${this.number(-40, 40)})"` : '';
      return this.random.chance(0.6)
        ? `<linearGradient id="${id}" ${units}${turned} x1="0" y1="0" x2="${far}" y2="${this.random.pick([0, far])}">${stops.join('')}</linearGradient>`
        : `<radialGradient id="${id}" ${units}${turned} cx="${far / 2}" cy="${far / 2}" r="${far / 2}">${stops.join('')}</radialGradient>`;
    });
  }

  private pattern(): string {
    return this.define(
      id =>
        `<pattern id="${id}" width="6" height="6" patternUnits="userSpaceOnUse"><circle cx="3" cy="3" r="2"/></pattern>`,
    );
  }

  private paint(): string {
    const kind = this.random.next();
    if (kind < 0.2) return this.gradient();
    if (kind < 0.25) return this.pattern();
    if (kind < 0.35) return this.random.pick(['none', 'transparent', 'rgba(200, 0, 0, 0)', 'url(#nothing) green']);
    return kind < 0.45 ? this.random.pick(['#ff000080', 'rgba(0, 90, 200, .5)']) : this.random.pick(COLOURS);
  }

  private clip(): string {
    return this.define(id => {
      const inBox = this.random.chance(0.3);
      const shape = inBox
        ? `<circle cx=".5" cy=".5" r="${this.number(0.3, 0.6)}" transform="translate(.1)"/>`
        : `${this.outline()} clip-rule="${this.random.pick(['nonzero', 'evenodd'])}"/>`;
      return `<clipPath id="${id}" ${inBox ? 'clipPathUnits="objectBoundingBox"' : ''}>${shape}</clipPath>`;
    });
  }

  private mask(): string {
    return this.define(id => {
      const isAlpha = this.random.chance(0.4);
      const type = isAlpha ? 'style="mask-type:alpha"' : '';
      return `<mask id="${id}" ${type}><g fill="${isAlpha ? 'blue' : 'white'}">${this.outline()}/></g></mask>`;
    });
  }

  private looks(): string {
    const parts = [`fill="${this.paint()}"`];
    if (this.random.chance(0.6)) parts.push(`stroke="${this.paint()}" stroke-width="${this.number(1, 7)}"`);
    if (this.random.chance(0.25)) parts.push(`stroke-dasharray="${this.random.pick(['6', '8 3', '9 3 2'])}"`);
    if (this.random.chance(0.3)) parts.push(`stroke-linecap="${this.random.pick(['round', 'square'])}"`);
    if (this.random.chance(0.2)) parts.push(`opacity="${this.number(0.3, 0.9)}"`);
    if (this.random.chance(0.2)) parts.push(`fill-rule="evenodd"`);
    if (this.random.chance(0.1)) parts.push(`paint-order="stroke"`);
    if (this.random.chance(0.2)) parts.push(`clip-path="${this.clip()}"`);
    if (this.random.chance(0.1)) parts.push(`mask="${this.mask()}"`);
    if (this.random.chance(0.4)) parts.push(`transform="${this.transform()}"`);
    return parts.join(' ');
  }

  private text(): string {
    const [x, y] = [this.number(2, 40), this.number(15, 90)];
    const font = `font-size="${this.number(7, 14)}" font-family="Lato" fill="${this.random.pick(COLOURS)}"`;
    const attributes = this.random.pick([
      `x="${x}" text-anchor="${this.random.pick(['start', 'middle', 'end'])}"`,
      `x="${x}" dominant-baseline="${this.random.pick(['middle', 'central', 'hanging'])}"`,
      `x="${x}" word-spacing="4"`,
      `x="${x}" letter-spacing="2"`,
      `x="${x}" textLength="70"`,
      `x="${x} 50 60 75"`,
      `x="${x}" xml:space="preserve"`,
    ]);
    return `<text y="${y}" ${font} ${attributes}>Ham  on<tspan font-size="9" dy="3"> rye</tspan></text>`;
  }

  private curvedText(): string {
    const path = this.define(id => `<path id="${id}" d="M5 60Q30 ${this.number(0, 40)} 60 50T98 60"/>`).slice(4, -1);
    return `<text font-size="10" font-family="Lato"><textPath href="${path}">Along the way</textPath></text>`;
  }

  private picture(): string {
    const content = '<rect width="40" height="20" fill="red"/><rect width="20" height="10" fill="blue"/>';
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20">${content}</svg>`;
    const fit = this.random.pick(['', 'none', 'xMinYMin', 'xMaxYMax slice', 'xMidYMid slice']);
    const address = `data:image/svg+xml,${encodeURIComponent(drawing)}`;
    return `<image x="${this.number(0, 50)}" y="${this.number(0, 50)}" width="40" height="35" preserveAspectRatio="${fit}" href="${address}"/>`;
  }

  private frame(content: string): string {
    if (this.random.chance())
      return `<svg x="20" y="20" width="60" height="50" viewBox="10 10 ${this.number(40, 90)} 60">${content}</svg>`;
    const id = `s${this.definitions.length}`;
    return `<symbol id="${id}" viewBox="0 0 60 60">${content}</symbol><use href="#${id}" x="10" width="70" height="60"/>`;
  }

  private part(depth: number): string {
    const kind = this.random.next();
    if (kind < 0.08) return this.text();
    if (kind < 0.11) return this.curvedText();
    if (kind < 0.15) return this.picture();
    if (kind < 0.2 && depth < 2) return this.frame(this.part(depth + 1));
    if (kind < 0.35 && depth < 2) {
      const own = this.random.pick([
        `transform="${this.transform()}"`,
        `clip-path="${this.clip()}"`,
        `fill="${this.random.pick(COLOURS)}"`,
        'opacity=".5"',
      ]);
      return `<g ${own}>${this.part(depth + 1)}${this.part(depth + 1)}</g>`;
    }
    return `${this.outline()} ${this.looks()}/>`;
  }
}

/** An SVG drawing put together from what drawing programs write. */
export const randomDrawing = (random: Random): string => new RandomDrawing(random).write();
