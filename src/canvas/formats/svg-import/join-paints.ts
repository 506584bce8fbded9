import { POINTS_PER_MM } from '../../model/svg-import';

/**
 * A shape with a gradient and a line is written as two paths, since other programs fill the box of each path. Here they
 * become one shape again. Lines with gradients stay apart: theirs reach across another box.
 */
export function joinPaints(root: Element): void {
  for (const fill of root.querySelectorAll('g > path.fill-path:first-child')) {
    const line = fill.nextElementSibling;
    if (line?.getAttribute('class') !== 'stroke-path' || line.nextElementSibling) continue;
    if (line.getAttribute('stroke')?.startsWith('url')) continue;
    for (const { name, value } of line.attributes) if (/^(stroke|data)/.test(name)) fill.setAttribute(name, value);
    // As wide as it was, whatever the transform of the fill.
    if (!line.hasAttribute('data-stroke-width')) {
      fill.setAttribute('data-stroke-width', String(Number(line.getAttribute('stroke-width') ?? 1) * POINTS_PER_MM));
      fill.setAttribute('data-stroke-alignment', '0.5');
    }
    line.remove();
  }
}
