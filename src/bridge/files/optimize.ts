/*
 * Prepares the options for the host's image and SVG optimizing, adding channel information for
 * TIFF files and logging how long an SVG took.
 */
import { host } from '../host-operations';
import { log } from '../logger';
import type { HxApi, ImageOptimizeOptions, ImageOptimizeResult } from '../types';

const TIFF = /\.tiff?$/i;

export const imageOptimize = async (
  path: string,
  { getTiffChannelsInfo, ...limits }: ImageOptimizeOptions = {},
): Promise<ImageOptimizeResult> => {
  // Without the callback the format doesn't matter and isn't looked up. The host is asked only
  // when the extension doesn't already say TIFF.
  const isTiff = getTiffChannelsInfo && (TIFF.test(path) || (await host.imageSize(path)).format === 'tiff');
  const tiffChannels = isTiff ? await getTiffChannelsInfo(path) : undefined;
  return host.optimizeImage(path, { ...limits, tiffChannels });
};

export const svgOptimize: HxApi['svgOptimize'] = async svg => {
  const start = performance.now();
  const result = await host.optimizeSvg(svg);
  log.info('svgOptimize', `${Math.round(performance.now() - start)}ms`);
  return result;
};
