/*
 * Turns graphics of several kinds into an image address and wraps that in a small HTML page with a
 * download link. `previewGraphics` leads the way: `describe` finds the title and address,
 * `createPage` builds the page around them, and the console gets the result. A bare path takes a
 * detour through `createPathDocument`, since an image needs a whole SVG document. `previewElement`
 * stands apart and puts a live node into the current page.
 */
import { getPathBounds } from '@/geometry/path-bounds';

export interface PreviewOptions {
  fileName?: string;
  autoOpen?: boolean;
  backgroundColor?: string;
  /** Pixels; `null` sets no limit. */
  imgMaxSize?: number | { width?: number; height?: number } | null;
  title?: string;
  logDownloadLink?: boolean;
  logResult?: boolean;
  /** Of pictures taken from drawing surfaces. */
  type?: string;
  quality?: number;
}

export interface GraphicsPreview {
  title: string;
  /** Address of a page that shows the graphics. */
  preview: string;
}

interface Content {
  title: string;
  /** What the page shows and offers for download; markup is shown as an image, so that nothing in it can run. */
  address: string;
}

/**
 * Strings are told apart by their beginning, and whatever matches no prefix is taken for SVG
 * markup without being parsed. Objects are told apart by class; anything left over throws.
 */
function describe(graphics: unknown, { type, quality }: PreviewOptions): Content {
  if (typeof graphics === 'string') {
    if (graphics.startsWith('data:image/')) return { title: 'DataURL', address: graphics };
    if (graphics.startsWith('blob:')) return { title: 'BlobURL', address: graphics };
    const isPath = graphics.startsWith('M');
    const markup = isPath ? createPathDocument(graphics) : graphics;
    // The encoding is needed because a raw `#` would start the fragment and cut the address off:
    // `#000` becomes `%23000`.
    return { title: isPath ? 'SVG Path' : 'SVG', address: `data:image/svg+xml,${encodeURIComponent(markup)}` };
  }
  // The browser throws here if the canvas holds pixels from another origin that weren't cleared
  // for reading.
  if (graphics instanceof HTMLCanvasElement) return { title: 'Canvas', address: graphics.toDataURL(type, quality) };
  if (graphics instanceof HTMLImageElement) return { title: 'Img', address: graphics.src };
  // Bare pixels have no address of their own, so they go through a canvas of exactly their size.
  if (graphics instanceof ImageData) {
    const canvas = document.createElement('canvas');
    canvas.width = graphics.width;
    canvas.height = graphics.height;
    canvas.getContext('2d')!.putImageData(graphics, 0, 0);
    return { title: 'ImageData', address: canvas.toDataURL(type, quality) };
  }
  throw new Error('Invalid graphics type');
}

const SVG_NAMESPACE = 'http://www.w3.org/2000/svg';

function createPathDocument(d: string): string {
  // The bounds become the view box, so `M0,0L10,10` is shown through `0 0 10 10` and fills the
  // picture wherever the path lies.
  const { x, y, width, height } = getPathBounds(d);
  // The namespace is essential: plain `createElement` would make unknown HTML elements, and the
  // serialized text wouldn't be an SVG image.
  const picture = document.createElementNS(SVG_NAMESPACE, 'svg');
  const path = document.createElementNS(SVG_NAMESPACE, 'path');
  const setAttributes = (element: Element, attributes: Record<string, string>) =>
    Object.entries(attributes).forEach(([name, value]) => element.setAttribute(name, value));
  setAttributes(picture, {
    version: '1.1',
    width: '100%',
    height: '100%',
    viewBox: [x, y, width, height].join(' '),
  });
  // The view box may enlarge or shrink the path greatly; `non-scaling-stroke` keeps the line
  // equally thin in either case.
  setAttributes(path, { d, fill: 'none', stroke: '#000', 'vector-effect': 'non-scaling-stroke' });
  picture.append(path);
  return new XMLSerializer().serializeToString(picture);
}

function createPage({ address }: Content, options: PreviewOptions): string {
  const { backgroundColor = 'rgb(255, 255, 255)', imgMaxSize = 600, title = '' } = options;
  // A number limits both sides, an object may limit just one, and `null` passes through so that
  // both checks below skip.
  const limits = typeof imgMaxSize === 'number' ? { width: imgMaxSize, height: imgMaxSize } : imgMaxSize;
  // A detached document, so building the page neither touches the open one nor joins texts by
  // hand: title and address are escaped when it is serialized.
  const page = document.implementation.createHTMLDocument(title);
  const { body } = page;
  Object.assign(body.style, {
    margin: '0',
    minHeight: '100vh',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor,
  });
  const image = page.createElement('img');
  image.src = address;
  if (limits?.width) image.style.maxWidth = `${limits.width}px`;
  if (limits?.height) image.style.maxHeight = `${limits.height}px`;
  const heading = page.createElement('header');
  Object.assign(heading.style, { position: 'fixed', top: '8px', left: '8px', right: '8px', display: 'flex' });
  const name = page.createElement('strong');
  name.textContent = title;
  name.style.flex = '1';
  const link = page.createElement('a');
  link.href = address;
  // The time in milliseconds gives downloads without a chosen name different names.
  link.download = options.fileName ?? `preview_${Date.now()}`;
  link.textContent = 'Download';
  heading.append(name, link);
  body.append(heading, image);
  // `outerHTML` leaves out the doctype, without which the page would be laid out in quirks mode.
  // The blob address is valid no longer than the document that created it.
  return URL.createObjectURL(new Blob([`<!doctype html>${page.documentElement.outerHTML}`], { type: 'text/html' }));
}

/** Shows a path, a picture or SVG markup on a page of its own; its address stands in the console. */
export function previewGraphics(graphics: unknown, options: PreviewOptions = {}): Partial<GraphicsPreview> {
  // Null, '' and 0 all end here, which is why the return type is partial.
  if (!graphics) return {};
  const content = describe(graphics, options);
  // An empty title also falls back to the kind of graphics, as `||` is used.
  const title = options.title || content.title;
  // The settled title comes after the spread so that it replaces the caller's, which may be
  // missing.
  const preview = createPage(content, { ...options, title });
  console.group(`[ PreviewGraphics ] ${title}`);
  console.log('Preview Link: %o', preview);
  if (options.logDownloadLink) console.log('Download Link: %o', content.address);
  if (options.logResult) console.log('result:', { title, content: graphics, preview, download: content.address });
  console.groupEnd();
  if (options.autoOpen) window.open(preview);
  return { title, preview };
}

/** Puts a picture into an overlay of the page that lets the pointer through. */
export function previewElement(node: Node): void {
  // Later calls reuse the overlay, so their nodes gather in it one after another.
  let overlay = document.getElementById('preview');
  if (!overlay) {
    overlay = document.createElement('div');
    overlay.id = 'preview';
    document.body.prepend(overlay);
  }
  // Looked up apart from the overlay, so the rules are added once even if the overlay had to be
  // made anew.
  if (!document.getElementById('preview-style')) {
    const style = document.createElement('style');
    style.id = 'preview-style';
    style.textContent = `
      #preview { position: absolute; top: 0; z-index: 99999; pointer-events: none; }
      #preview canvas { max-width: 160px; max-height: 160px; }`;
    document.head.append(style);
  }
  // A node that already stands in a document is moved here, not copied; pass a clone to keep the
  // original in place.
  overlay.append(node);
}
