import type { SvgNode } from '../../model/svg-hooks';
import { serializeSvg, type SvgContent } from './serialize';

/** Names the program in the documents it writes, and is the namespace of its own attributes. */
const SOFTWARE_PAGE = 'https://www.qarro.example/software';

export interface SvgDocumentProperties {
  content: string;
  contentWidth?: number;
  contentHeight?: number;
  viewBox?: readonly number[];
  svgProps?: Record<string, unknown>;
  styleChildren?: SvgContent;
  unit?: string;
}

export interface SvgDocumentParts {
  doc(): string;
  svg(extraAttributes?: Record<string, unknown>): SvgNode;
  style(children?: SvgContent): SvgNode;
}

/** Builds a document of its own from the properties and the usual parts. */
export type SvgTemplate = (properties: SvgDocumentProperties, parts: SvgDocumentParts) => SvgContent;

function createSvgDocumentParts(properties: SvgDocumentProperties): SvgDocumentParts {
  const { content, contentWidth = 0, contentHeight = 0, viewBox, svgProps, styleChildren, unit = 'mm' } = properties;
  const parts: SvgDocumentParts = {
    doc: () =>
      [
        '<?xml version="1.0"?>',
        `<!-- Created with Qarro Loomwork (${SOFTWARE_PAGE}) -->`,
        serializeSvg(parts.svg()),
      ].join('\n'),
    svg: extraAttributes => ({
      tag: 'svg',
      attrs: {
        xmlns: 'http://www.w3.org/2000/svg',
        'xmlns:xlink': 'http://www.w3.org/1999/xlink',
        'xmlns:kvx': SOFTWARE_PAGE,
        version: '1.1',
        preserveAspectRatio: 'xMinYMin meet',
        width: `${contentWidth}${unit}`,
        height: `${contentHeight}${unit}`,
        viewBox: viewBox?.join(' '),
        ...svgProps,
        ...extraAttributes,
      },
      children: serializeSvg(parts.style(styleChildren)) + content,
    }),
    style: children => ({ tag: 'style', attrs: {}, children: serializeSvg(children) }),
  };
  return parts;
}

export function writeSvgDocument(properties: SvgDocumentProperties, template?: SvgTemplate): string {
  const parts = createSvgDocumentParts(properties);
  return template ? serializeSvg(template(properties, parts)) : parts.doc();
}
