import type { MatrixLike } from '@/geometry/matrix';
import type { SceneNode } from '../scene';
import type { CanvasElement } from './element';

export interface SvgNode {
  tag: string;
  attrs: Record<string, unknown>;
  children?: SvgNode | string | (SvgNode | string)[];
}

/** What an export tells the elements; further options pass through to the writer. */
export interface SvgDataOptions {
  relativeObj?: SceneNode | null;
  relMat?: MatrixLike;
  fractionPrecision?: number;
  defsChildren?: SvgNode[];
  [option: string]: any;
}

/** The part of SVG export that elements call; the writer lies above them and hands itself in. */
export interface ElementSvgWriter {
  /** Fill, stroke and their like, as attributes. */
  getStyleAttributes(element: CanvasElement, options: SvgDataOptions): Record<string, unknown>;
  exportAsSVGPath(element: CanvasElement, options: SvgDataOptions): SvgNode;
  exportAsSVGPathMergeOne(element: CanvasElement, options: SvgDataOptions): SvgNode;
}

let writer: ElementSvgWriter | undefined;

export function setElementSvgWriter(value: ElementSvgWriter): void {
  writer = value;
}

export function getElementSvgWriter(): ElementSvgWriter {
  if (!writer) throw new Error('No SVG writer was handed in.');
  return writer;
}
