import { describe, expect, it } from 'vitest';
import { convertMaterialRow, matchesMaterialRow } from './material-rows';

const row = {
  id: 7,
  name: '3 mm',
  deviceMode: { code: 'KM540' },
  processingMode: { code: 'HOT_PEN' },
  processingType: { code: 'VECTOR_CUTTING' },
  laserPower: { code: '40' },
};
const filter = {
  identifier: 'KM540',
  processingMode: 'HOT_PEN',
  processingTypes: ['VECTOR_CUTTING'],
  powers: [40],
};

describe('matchesMaterialRow', () => {
  it.each([
    [{}, {}, true],
    [{}, { processingMode: 'FREE_COMBINATION' }, true],
    [{ processingMode: { code: 'LASER_CYLINDER' } }, { processingMode: 'FREE_COMBINATION' }, false],
    [{}, { powers: [10, 20] }, false],
    [{ deviceMode: { code: 'KM710' } }, { identifier: 'KM710', powers: [10] }, true],
    [{}, { processingTypes: [] }, false],
  ])('%o with %o: %s', (change, wanted, result) =>
    expect(matchesMaterialRow({ ...row, ...change }, { ...filter, ...wanted })).toBe(result),
  );
});

describe('convertMaterialRow', () => {
  const template = {
    speed: 80,
    power: 50,
    density: 100,
    powerMinMaxRange: [1, 1],
    brush: 'x',
    processingLightSource: 'red',
  };

  it('takes the row’s values, and nothing where they are missing or 0', () => {
    const source = { ...row, speed: 0, power: 80, minPower: 15, density: { name: '300' }, planType: { code: 'max' } };
    expect(convertMaterialRow(source, template, 'KM1')).toEqual({
      power: 80,
      density: 300,
      powerMinMaxRange: [15, 80],
      planType: 'max',
      id: 7,
      name: '3 mm',
    });
  });

  it('names the plan after the light source where a model has several', () => {
    const source = { ...row, laserSource: { code: 'blue' } };
    expect(convertMaterialRow(source, template, 'KM540').planType).toBe('blue');
    expect(convertMaterialRow(source, template, 'KM1').planType).toBe('official');
  });
});
