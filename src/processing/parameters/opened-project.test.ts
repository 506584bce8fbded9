// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import { transformMaterialData } from '@/platform/transform-material-data';
import { neighbours } from '@/project/neighbours';
import { takeSettings } from '@/project/open/load-machine';
import { openEditor } from '@/project/testing/open-editor';
import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { connectMachine } from '../testing/connect-machine';

const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;
const { VECTOR_ENGRAVING } = PROCESSING_TYPE;

it('takes for each canvas what its material recommends for its own mode', async () => {
  await openEditor();
  const { machine, source } = connectMachine();
  const row = (mode: string, power: number) => ({
    deviceMode: { code: 'Marlo' },
    processingMode: { code: mode },
    processingType: { code: VECTOR_ENGRAVING },
    laserPower: { code: '20' },
    power,
  });
  const machineParas = [row(LASER_PLANE, 90), row(LASER_CYLINDER, 40)];
  const bamboo: Material = { id: 7, channel: OFFICIAL_MATERIAL_CHANNEL, machineParas };
  const transformParams = { identifier: 'Marlo', power: 20, defaultElementValues: machine.elementDataValues };
  // The first canvas isn't shown yet.
  const inWords = transformMaterialData({ ...transformParams, deviceMode: LASER_PLANE, materialList: [bamboo] });
  Object.assign(neighbours, {
    materials: { localMaterial: [bamboo], materialList: inWords, transformParams, updateLocalMaterial: () => {} },
  });

  const part = { materialType: 'official', planType: 'official', parameter: { official: { power: 35, speed: 50 } } };
  const record = { type: 'RECT', isFill: false, processingType: VECTOR_ENGRAVING, data: { [VECTOR_ENGRAVING]: part } };
  const storedCanvas = (mode: string) => ({
    mode,
    data: { [mode]: { material: 7 } },
    displays: new Map([['a', record]]),
  });
  const modes = { round: LASER_CYLINDER, alsoRound: LASER_CYLINDER, flat: LASER_PLANE };
  const data = new Map(Object.entries(modes).map(([id, mode]) => [id, storedCanvas(mode)]));
  const canvas = Object.keys(modes).map(id => ({ id, displays: [{ id: 'a', type: 'RECT' }] }));
  const device = { id: 'Marlo', power: 20, data, materialList: [], materialTypeList: [] };
  await takeSettings(machine, { device: device as never, canvas, type: 'local' as never });

  const powers = Object.keys(modes).map(
    id => source.data[id].displays.a.data[VECTOR_ENGRAVING].parameter.official!.power,
  );
  expect(powers).toEqual([40, 40, 90]);
});
