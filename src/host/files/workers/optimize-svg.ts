import { optimize } from 'svgo/browser';

const passes = [
  'removeDoctype',
  'removeXMLProcInst',
  'removeComments',
  'removeMetadata',
  'removeEditorsNSData',
  'cleanupAttrs',
  'mergeStyles',
  'inlineStyles',
  'minifyStyles',
  'cleanupIds',
  'removeUselessDefs',
  'cleanupNumericValues',
  'convertColors',
  'removeUnknownsAndDefaults',
  'removeNonInheritableGroupAttrs',
  'removeUselessStrokeAndFill',
  'removeViewBox',
  'cleanupEnableBackground',
  'removeHiddenElems',
  'removeEmptyText',
  'convertShapeToPath',
  'convertEllipseToCircle',
  'moveElemsAttrsToGroup',
  'moveGroupAttrsToElems',
  'convertTransform',
  'removeEmptyAttrs',
  'removeEmptyContainers',
  'removeUnusedNS',
  'sortDefsChildren',
  'removeTitle',
  'removeDesc',
  'collapseGroups',
] as const;

export const optimizeSvg = (svg: string): { data: string } => {
  const { data } = optimize(svg, {
    plugins: [
      ...passes,
      { name: 'removeAttrs', params: { attrs: '(id|class|style)' } },
      'mergePaths',
      'convertPathData',
    ],
  });
  return { data };
};
