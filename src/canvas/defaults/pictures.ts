export const CANVAS_DATA_DEFAULTS = {
  vectorScaleNum: 10,
  imageData: true,
  path: true,
  pathOptions: { keepCurve: false, optimizePathInterpolation: false },
  vectorAsNoFill: false,
  exportVectorPathWhenFill: false,
  excludeOutSide: true,
  clearSelected: true,
  autoEndEditMode: true,
};

export const SVG_EXPORT_DEFAULTS = {
  objs: 'all',
  autoEndEditMode: true,
  sortByZOrder: true,
  getDataOptions: {
    fractionPrecision: 6,
    fillStrokeExportMode: 'as-is',
    textExportMode: 'path',
    tryMergeFillAndStroke: true,
    convertStrokeOversizePath: false,
  },
};

const THUMBNAIL_DEFAULTS = {
  autoEndEditMode: false,
  sortByZOrder: true,
  getDataOptions: {
    fractionPrecision: 6,
    fillStrokeExportMode: 'as-is',
    fillAlwaysAddStroke: true,
    textExportMode: 'path',
    convertStrokeOversizePath: true,
  },
  unit: 'px',
  bitmapExtra: { enabled: true, sizeMode: 'rendered' },
  outputType: 'async-svg-string',
};

export const OBJECT_THUMBNAIL_DEFAULTS = {
  ...THUMBNAIL_DEFAULTS,
  query: [] as string[],
  frame: { box: 'content', width: 16, height: 16, scale: 1, padding: 0.5 },
  bitmapExtra: {
    ...THUMBNAIL_DEFAULTS.bitmapExtra,
    sizeFit: { minWidth: 64, minHeight: 64, maxWidth: 160, maxHeight: 160 },
    urlCache: true,
    urlCacheImgSize: { width: 64, height: 64 },
  },
};

export const CANVAS_THUMBNAIL_DEFAULTS = {
  ...THUMBNAIL_DEFAULTS,
  query: 'all',
  excludeHidden: true,
  frame: { box: 'viewport', width: 180, height: 140, scale: 1 },
  bitmapExtra: {
    ...THUMBNAIL_DEFAULTS.bitmapExtra,
    renderedScale: 1.5,
    sizeFit: { minWidth: 64, minHeight: 64, maxWidth: 500, maxHeight: 500 },
    urlCache: false,
  },
  styleChildren: ['svg * { stroke-width: 0.2px }'],
};

export const DEFAULT_SHOT_SCALE = 8;
