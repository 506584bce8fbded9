import { dxfLoader } from '@/io/import/dxf-file';
import { svgLoader } from '@/io/import/svg-file';
import { measureContent, toContent, type Content, type Size } from '../data/contents';
import { varSourceType } from '../names';

/** Of the files that a cell may hold. Those in front are taken first. */
export const ENDINGS: Record<string, readonly string[]> = {
  [varSourceType.BITMAP]: ['jpg', 'jpeg', 'png', 'bmp', 'webp'],
  [varSourceType.VECTOR]: ['svg', 'dxf'],
};
export const HOLDS_PICTURE = 'svg with img';

export interface MeasuredContent {
  content: Content;
  size: Size;
}

/** A picture, or a drawing that is cleaned of all that it doesn't need. Fails when it can't be shown. */
export async function readContent(file: Blob, ending: string): Promise<MeasuredContent> {
  if (ENDINGS[varSourceType.BITMAP].includes(ending)) {
    const content = file.slice(0, file.size, `image/${ending === 'jpg' ? 'jpeg' : ending}`);
    return { content, size: await measureContent(content) };
  }
  const resource = await (ending === 'dxf' ? dxfLoader : svgLoader)(file);
  if (!resource) throw new Error('The drawing can’t be read.');
  const text = new XMLSerializer().serializeToString(resource.source);
  if (resource.source.querySelector('image')) throw new Error(HOLDS_PICTURE);
  return { content: toContent(text)!, size: { width: resource.contentWidth, height: resource.contentHeight } };
}
