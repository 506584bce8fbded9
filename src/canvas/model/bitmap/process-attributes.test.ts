/*
 * Checks how a record of image settings is narrowed to valid changes, which kinds of update these
 * call for, and which steps then lead to the finished pixels or to a smaller copy of them.
 */
import { describe, expect, it } from 'vitest';
import { deepCopy } from '../deep-copy';
import {
  DEFAULT_PROCESS_ATTRIBUTES,
  getStepsForCopy,
  getUpdateImageDataSetting,
  pickValidChangedProcessAttrs,
  type ProcessAttributes,
  resolveUpdateProcessTypes,
} from './process-attributes';

/**
 * Copied deeply so that no test can alter the shared defaults; a change replaces a whole top-level
 * value, without merging.
 */
const attributes = (changes: Partial<ProcessAttributes> = {}) => ({
  ...deepCopy(DEFAULT_PROCESS_ATTRIBUTES),
  ...changes,
});

const typesOf = (record: object, target = attributes()) =>
  resolveUpdateProcessTypes(pickValidChangedProcessAttrs(record, target), target);

describe('settings of a picture', () => {
  // The default sharpness is no change, malformed values are dropped, and an address is a valid
  // change that calls for no update.
  it.each([
    [{ sharpness: 50 }, []],
    [{ sharpness: 'much', grayValue: [1, 2, 3], filterList: [7] }, []],
    [{ brightness: 10 }, ['imageData']],
    [{ filterList: ['emboss'] }, ['filter']],
    [{ currentUrl: 'a' }, []],
  ])('%j asks for %j', (record, types) => {
    expect(typesOf(record)).toEqual(types);
  });

  it('redoes what an effect leaves behind', () => {
    // Old effects count as well as new ones: `sketch` changes pixels, while the `dot` being
    // removed lies over them.
    expect(typesOf({ filterList: ['sketch'] }, attributes({ filterList: ['dot'] }))).toEqual(['imageData', 'filter']);
    const halftone = attributes({ filterList: ['halftone'] });
    expect(typesOf({ filterAttrsMap: { halftone: { radius: 6 } } }, halftone)).toEqual(['imageData']);
  });

  it('takes only the parameters that an effect has', () => {
    const record = { filterAttrsMap: { halftone: { radius: 6, other: 1 }, sketch: { sigma: 2 } } };
    // The angle is filled in from the current settings; `sketch` has no entry among the shared
    // parameters, so it goes entirely.
    expect(pickValidChangedProcessAttrs(record, attributes())).toEqual({
      filterAttrsMap: { halftone: { radius: 6, angle: 45 } },
    });
  });

  it('lists the steps in their order, without neutral ones', () => {
    // Levels are sorted first, so [255, 0] equals the neutral [0, 255]; `dot` lies over the
    // picture and is no pixel step.
    expect(getUpdateImageDataSetting(attributes({ grayValue: [255, 0], filterList: ['dot'] }))).toEqual([]);
    const changes = {
      tone: 3,
      grayValue: [200, 10],
      colorInverted: true,
      filterList: ['halftone', 'emboss', 'comic2'],
    };
    expect(getUpdateImageDataSetting(attributes(changes))).toEqual([
      { type: 'grayValue', params: [10, 200] },
      { type: 'colorInverted', params: true },
      { type: 'tone', params: 3 },
      { type: 'halftone', params: { radius: 4, angle: 45 } },
      { type: 'comic', params: 'comic2' },
    ]);
  });

  it('blurs a smaller copy less, and draws nothing on it', () => {
    const brightness = { type: 'brightness', params: 5 };
    const steps = getStepsForCopy([{ type: 'sharpness', params: 90 }, brightness], 0.5);
    // Only the distance from the default of 50 shrinks, by the square of the scale: 50 + (90 - 50)
    // * 0.25 = 60.
    expect(steps).toEqual([{ type: 'sharpness', params: 60 }, brightness]);
    expect(getStepsForCopy([brightness, { type: 'halftone', params: {} }], 0.5)).toBeUndefined();
  });
});
