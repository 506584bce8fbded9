/*
 * Gathers the SVG routines in one entry and, as a side effect of being loaded, registers the
 * functions with which elements write themselves.
 */
import { exportAsSVGPath, exportAsSVGPathMergeOne } from '../../model/svg-export';
import { setElementSvgWriter } from '../../model/svg-hooks';
import { getStyleAttributes } from './style-attributes';

export * from './canvas-svg';
export * from './document';
export * from './frame';
export * from './outline-path';
export * from './serialize';
export { getStyleAttributes };

// Elements lie below this writer and can't import it.
setElementSvgWriter({ getStyleAttributes, exportAsSVGPath, exportAsSVGPathMergeOne });
