// What nothing here calls, and stays all the same. `npm run check unused` passes over these names.
const known = {
  canvas: `
    MANY_COMMANDS OUTLINE_BITMAP_SCALE SMALL_STROKE_SCALE SetMultiMap VECTOR_TOOL_CURSORS calculateTransformedCorners
    createBlankCanvas createImageDataStore createScopedConsole fetchSvgDocument findCommandEndNearPoint fitRectMatrix
    flipDisplays hasResourceScale imageToCanvas isSmallForOutline isTextHasTSpan matToCanvas offsetRatioPasses
    paintColorToNumber pathToSvgDocument replaceChildWith spriteContainsPoint strokePathByGeometry strokePathByTracing
    toPathObjects`,
  geometry: `
    PATH_SHAPE_TYPE anglesParallel boundsDiagonal boundsToLocal directionAngle distanceBetween getRelativeMatrix
    isArcDegenerate isNonEmptyRect multiplyMatrices nearlyEqual offsetPathString
    pointsCoincide rotateToAngleMatrix rotatedRectOrigin roundTo samePoint samePointArray shapeContainsRect
    withCurveSetting`,
  project: `
    DEFAULT_IMPORT_DISPLAY_OFFSET TEXT_CURVE_HANDLE_NAME createRadioGroup getDefaultTextAttrsInfo
    getElementTextStyle isUppercaseRef useCanvas useToolCanvas`,
  others: `
    AREA DEF_UNIT_DATA DEVICE_EXT_UPDATE_LOG ERROR_STATE OpModeHotKeyMap SYNC_SUCCESS_CODE SYSTEM_TYPE TjDeviceMode
    UNIT_FRACTION_DIGITS UNIT_STEP byteToKB createBitmapResizeWorker createCameraWorker getUnitScaleBySVGLengthType
    messageStore`,
};
const names = new Set(Object.values(known).join(' ').trim().split(/\s+/));

/** Takes them out of the report. */
export default report => {
  for (const found of Object.values(report.issues.exports))
    for (const [key, { symbol }] of Object.entries(found))
      if (names.has(symbol)) {
        delete found[key];
        report.counters.exports--;
      }
  return report;
};
