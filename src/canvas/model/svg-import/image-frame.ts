import type { RectangleLike } from '@/geometry/rectangle';
import { fitSizeTo, type Size } from '@/geometry/sizes';
import { getSvgLength } from '../shapes/svg-lengths';

/** Place and size of a picture in its image element, by the element's frame and its `preserveAspectRatio`. */
export function placeInFrame(image: SVGImageElement, picture: Size): RectangleLike {
  const read = (name: string) => (image.hasAttribute(name) ? getSvgLength(image, name) : undefined);
  const [width, height] = [read('width'), read('height')];
  const frame = width !== undefined && height !== undefined ? { width, height } : fitSizeTo(picture, { width, height });
  const fit = image.getAttribute('preserveAspectRatio') ?? '';
  const fitMode = fit.includes('slice') ? 'cover' : 'contain';
  const size = fit.includes('none') ? frame : fitSizeTo(picture, { ...frame, fitMode });
  const partBefore = (axis: 'X' | 'Y') => (fit.includes(`${axis}Min`) ? 0 : fit.includes(`${axis}Max`) ? 1 : 0.5);
  return {
    x: getSvgLength(image, 'x') + (frame.width - size.width) * partBefore('X'),
    y: getSvgLength(image, 'y') + (frame.height - size.height) * partBefore('Y'),
    ...size,
  };
}
