import { isEndless } from '@/canvas/model/bitmap/drawing-work';
import { readSvgText } from '@/io/import/svg-file';
import { decodeBase64 } from '@/platform/files/address-to-file';
import type { SvgResource } from '@/canvas/formats/svg-import/load-svg';
import { readPhotoSize } from './photo-size';

/**
 * What a cell shows, a picture or a drawing. The browser keeps it outside the page's memory: a table of photos would
 * fill that.
 */
export type Content = Blob;

export interface Size {
  width: number;
  height: number;
}

const SVG = 'image/svg+xml';

export const isDrawing = ({ type }: Content): boolean => type === SVG;

/** What an exported table's file gets as the ending of its name, which may lead nowhere else. */
const TYPE = /^image\/[\w.+-]+$/;

/** From a file, a data address or the text of a drawing; nothing for anything else. */
export function toContent(text: unknown): Content | undefined {
  if (text instanceof Blob) return TYPE.test(text.type) ? text : undefined;
  if (typeof text !== 'string') return undefined;
  const head = /^data:(image\/[\w.+-]+);base64,/.exec(text.slice(0, 100));
  if (!head) return text.includes('<svg') ? new Blob([text], { type: SVG }) : undefined;
  try {
    return new Blob([decodeBase64(text.slice(head[0].length))], { type: head[1] });
  } catch {
    return undefined;
  }
}

const digests = new WeakMap<Content, Promise<string>>();
/** The same for the same bytes. */
export function digestOf(content: Content): Promise<string> {
  const digest =
    digests.get(content) ??
    content
      .arrayBuffer()
      .then(bytes => crypto.subtle.digest('SHA-256', bytes))
      .then(hash => new Uint8Array(hash).join());
  digests.set(content, digest);
  return digest;
}

export const areSame = async (one: Content | undefined, other: Content | undefined): Promise<boolean> =>
  !!one && one.size === other?.size && (await digestOf(one)) === (await digestOf(other));

/** The drawing, cleaned and measured. */
export async function readDrawing(content: Content): Promise<SvgResource> {
  const resource = await readSvgText(await content.text());
  if (!resource) throw new Error('The drawing can’t be read.');
  return resource;
}

const serialize = (svg: Element) => new XMLSerializer().serializeToString(svg);

/** Pixels of the longer side: large enough to be looked at closely. */
const SHOWN_SIZE = 1000;
/** Lines of a drawing that is shrunk so far would fade away; those of a long and narrow one do sooner. */
function isLarge(width: number, height: number): boolean {
  const [shortest, longest] = [Math.min(width, height), Math.max(width, height)];
  return longest > 1700 || (longest > 500 && shortest > 0 && longest > 10 * shortest);
}

/** Shows just what is drawn, whatever the page around it. */
function cropDrawing({ source, x, y, contentWidth, contentHeight }: SvgResource, shownSize = SHOWN_SIZE): string {
  const svg = source.cloneNode(true) as Element;
  svg.setAttribute('viewBox', [x, y, contentWidth, contentHeight].join(' '));
  svg.removeAttribute('preserveAspectRatio');
  const longest = Math.max(contentWidth, contentHeight);
  svg.setAttribute('width', String((contentWidth / longest) * shownSize));
  svg.setAttribute('height', String((contentHeight / longest) * shownSize));
  if (isLarge(contentWidth, contentHeight)) {
    const style = svg.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'style'));
    style.textContent = 'svg * { vector-effect: non-scaling-stroke; }';
  }
  return serialize(svg);
}

/** An address that an image element can load. The caller releases it. */
async function genSourceUrl(content: Content, shownSize?: number): Promise<string> {
  const shown = isDrawing(content)
    ? new Blob([cropDrawing(await readDrawing(content), shownSize)], { type: SVG })
    : content;
  return URL.createObjectURL(shown);
}

function loadImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('The picture can’t be read.'));
    image.src = url;
  });
}

/** Calls back with the content as an image, whose address holds until then. A drawing gets the size that is asked for. */
export async function withImage<Result>(
  content: Content,
  use: (image: HTMLImageElement) => Result,
  shownSize?: number,
): Promise<Result> {
  const url = await genSourceUrl(content, shownSize);
  try {
    if (isDrawing(content) && (await isEndless(url))) throw new Error('The drawing would never be done');
    return use(await loadImage(url));
  } finally {
    URL.revokeObjectURL(url);
  }
}

/** In pixels, or in a drawing's own units. */
export async function measureContent(content: Content): Promise<Size> {
  if (!isDrawing(content)) {
    const size = await readPhotoSize(content);
    return size ?? withImage(content, ({ naturalWidth: width, naturalHeight: height }) => ({ width, height }));
  }
  const { contentWidth, contentHeight } = await readDrawing(content);
  if (!(contentWidth > 0 || contentHeight > 0)) throw new Error('The drawing is empty.');
  return { width: contentWidth, height: contentHeight };
}
