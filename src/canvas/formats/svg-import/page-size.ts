const INCH = 25.4;
/** Most programs that write pixels mean a 72nd of an inch. */
const POINT = INCH / 72;
const CSS_PIXEL = INCH / 96;
const OLD_INKSCAPE_PIXEL = INCH / 90;

const MILLIMETRES: Record<string, number> = { mm: 1, cm: 10, in: INCH, pt: POINT, pc: INCH / 6, q: 0.25 };

export interface PageSize {
  /** Millimetres in the unit that width and height are given in. */
  unitScale: number;
  /** Those units in one unit of the drawing. */
  viewBoxScale: number;
  /** Millimetres in one unit of the drawing. */
  scale: number;
}

const isOfInkscape = (root: Element) =>
  [...root.ownerDocument.childNodes].some(
    ({ nodeType, nodeValue }) => nodeType === 8 && /with Inkscape/.test(nodeValue ?? ''),
  );

/** Inkscape has changed its mind with version 0.92. */
function pixelSizeOf(root: Element): number {
  const version = root.getAttribute('inkscape:version');
  const [major = 0, minor = 0] = version?.match(/\d+/g)?.map(Number) ?? [];
  if (!version) return isOfInkscape(root) ? CSS_PIXEL : POINT;
  return major > 0 || minor >= 92 ? CSS_PIXEL : OLD_INKSCAPE_PIXEL;
}

interface Length {
  value: number;
  unit: string;
}

function readLength(text: string | null): Length | undefined {
  const [, number, unit = ''] = /^\s*([-+.\de]+?)\s*([a-z%]*)\s*$/i.exec(text ?? '') ?? [];
  const value = Number(number);
  return value > 0 && unit !== '%' ? { value, unit: unit.toLowerCase() } : undefined;
}

const SVG = 'http://www.w3.org/2000/svg';
const fitOf = (root: Element) => root.getAttribute('preserveAspectRatio') ?? '';

/** Some pages stretch what they hold to their own proportions: then the drawing itself is stretched, in place. */
export function keepStretch(root: SVGSVGElement): void {
  const [width = 0, height = 0] = ['width', 'height'].map(name => {
    const { value, unit } = readLength(root.getAttribute(name)) ?? { value: 0, unit: '' };
    return value * (MILLIMETRES[unit] ?? pixelSizeOf(root));
  });
  const box = root.viewBox.baseVal;
  if (!/^\s*none/.test(fitOf(root)) || !width || !height || !box?.width || !box.height) return;
  const stretch = width / box.width / (height / box.height);
  if (Math.abs(stretch - 1) < 1e-4) return;
  const group = root.ownerDocument.createElementNS(SVG, 'g');
  group.setAttribute('transform', `scale(${stretch} 1)`);
  while (root.firstChild) group.append(root.firstChild);
  root.append(group);
  root.setAttribute('viewBox', [box.x * stretch, box.y, box.width * stretch, box.height].join(' '));
}

/** How large a drawing is meant to be. `unitScale` says it for drawings that bring a size of their own. */
export function readPageSize(root: SVGSVGElement, unitScale?: number): PageSize {
  const pixel = pixelSizeOf(root);
  const width = readLength(root.getAttribute('width'));
  const height = readLength(root.getAttribute('height'));
  const box = root.viewBox.baseVal;
  const given = width ?? height;
  const unit = unitScale ?? MILLIMETRES[given?.unit ?? ''] ?? pixel;
  const toScale = (viewBoxScale: number) => ({ unitScale: unit, viewBoxScale, scale: unit * viewBoxScale });
  if (!given) return toScale(1);
  if (!box?.width || !box.height) {
    // Without a view box, units are pixels, however the page's size is written.
    const ownPixel = root.hasAttribute('inkscape:version') ? pixel : CSS_PIXEL;
    return toScale(unitScale === undefined && given.unit in MILLIMETRES ? ownPixel / unit : 1);
  }
  const ratios = [width && width.value / box.width, height && height.value / box.height].filter(
    ratio => ratio,
  ) as number[];
  // The drawing is fitted into the page as a whole, or fills all of it.
  const fit = fitOf(root).includes('slice') ? Math.max : Math.min;
  return toScale(width?.unit === height?.unit ? fit(...ratios) : ratios[0]);
}
