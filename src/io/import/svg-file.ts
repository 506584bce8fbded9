import { parseSvg } from '@/canvas/formats/svg-import/clean-svg';
import { measureSvg, type SvgResource } from '@/canvas/formats/svg-import/load-svg';
import { readFileToBuffer, type FileSource } from '@/platform/files/read-file';
import { logger } from '@/platform/logger';
import { decodeSvg } from './decode-svg';

/** The drawing in a text, safe to be shown, with its size; nothing when there is none. */
export async function readSvgText(text: string, unitScale?: number): Promise<SvgResource | null> {
  const omitted = new Map<string, number>();
  const source = parseSvg(text, omitted);
  return source && { ...(await measureSvg(source, unitScale)), omitted };
}

export async function svgLoader(file: FileSource): Promise<SvgResource | null> {
  try {
    return await readSvgText(decodeSvg(await readFileToBuffer(file)));
  } catch (error) {
    logger.error('=> import: drawing', error);
    return null;
  }
}
