/*
 * Places preview and measuring routines on `globalThis`, where the browser's console can call them
 * by name, and passes on the exports of two neighbouring modules. The previews and angle logs are
 * published at every installation, the bounds checks only when their switch is on.
 */
import { getGlobalAngleFromObjBoundAngle, getObjBoundAngleFromGlobalAngle } from '@/geometry/numbers';
import { calcObjsBounds } from '../model/element-set';
import { readStoredJSON } from '../model/stored-json';
import { createBoundsChecks, testPathDataStroke, type CheckedCanvas } from './bounds-checks';
import { previewElement, previewGraphics } from './preview-graphics';

export * from './preview-graphics';
export * from './scoped-console';

/**
 * The stored value must be exactly `true`, while any truthy global of that name is enough.
 */
function isSwitchedOn(name: string): boolean {
  return readStoredJSON(name) === true || !!(globalThis as Record<string, unknown>)[name];
}

const CHECKED_ANGLES = [0, 30, 45, 60, 90, 120, 135, 150, 180, 210, 225, 240, 270, 300, 315, 330, 360];

/**
 * Prints each angle, its conversion and the conversion back, so the third column can be compared
 * with the first.
 */
function logAngles(there: typeof getObjBoundAngleFromGlobalAngle, back: typeof there): void {
  const ratio = 0.5;
  for (const angle of CHECKED_ANGLES) {
    const result = there(angle, ratio);
    console.log(angle, result, back(result, ratio));
  }
}

/** Publishes the routines that developers call from the page's console. */
export function installCanvasDebugTools(getCanvas: () => CheckedCanvas): void {
  const tools: Record<string, unknown> = {
    previewGraphics,
    previewElement,
    testPathDataStroke,
    test_getObjBoundAngleFromGlobalAngle: () =>
      logAngles(getObjBoundAngleFromGlobalAngle, getGlobalAngleFromObjBoundAngle),
    test_getGlobalAngleFromObjBoundAngle: () =>
      logAngles(getGlobalAngleFromObjBoundAngle, getObjBoundAngleFromGlobalAngle),
  };
  // Read once, during installation; a switch set later takes effect with the next call of this
  // function.
  if (isSwitchedOn('debugCalcObjsBounds')) {
    console.log('%c[ ObjBounds ] debug mode enabled', 'font-size: 16px; font-weight: bold');
    Object.assign(tools, { calcObjsBounds }, createBoundsChecks(getCanvas));
  }
  Object.assign(globalThis, tools);
}
