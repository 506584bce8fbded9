/// <reference path="./dxf.d.ts" />
import { Helper } from 'dxf';
import { DXF_PARSER_VERSION } from '@/protocol/settings';
import { getUnitScaleByDxfUnit } from '@/protocol/units';
import { DxfSvgConverter, type ConvertedDxf } from './dxf-to-svg';
import { PreProcessPath } from './pre-process-path';

export type DxfRequest = string | { text: string; options?: { parser?: string; precision?: number } };

export interface DxfReply {
  svg: string;
  /** The same with joined lines. */
  res: string;
  /** Millimetres for each unit of the drawing. */
  unitScale: number;
  /** What was left out, by kind. */
  omitted: Record<string, number>;
}

/** The other reader, for drawings that ours reads badly: it writes SVG in the drawing's own units. */
function convertByPackage(text: string): ConvertedDxf & { unitScale: number } {
  const helper = new Helper(text);
  const { insUnits = 0 } = helper.parsed.header;
  return { svg: helper.toSVG(), unitScale: getUnitScaleByDxfUnit(insUnits), omitted: {} };
}

export function preprocess(request: DxfRequest): DxfReply {
  const { text, options = {} } = typeof request === 'string' ? { text: request } : request;
  const { svg, unitScale, omitted } =
    options.parser === DXF_PARSER_VERSION.NEW
      ? convertByPackage(text)
      : { ...new DxfSvgConverter().parse(text), unitScale: 1 };
  return { svg, res: new PreProcessPath().process_path(svg, options.precision ?? 0), unitScale, omitted };
}
