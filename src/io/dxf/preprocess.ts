import { DXF_PARSER_VERSION } from '@/protocol/settings';
import { DxfSvgConverter } from './dxf-to-svg';
import { convertByPackage } from './other-reader';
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

export function preprocess(request: DxfRequest): DxfReply {
  const { text, options = {} } = typeof request === 'string' ? { text: request } : request;
  const byPackage = options.parser === DXF_PARSER_VERSION.NEW ? convertByPackage(text) : undefined;
  const { svg, unitScale, omitted } = byPackage ?? { ...new DxfSvgConverter().parse(text), unitScale: 1 };
  return { svg, res: new PreProcessPath().process_path(svg, options.precision ?? 0), unitScale, omitted };
}
