import { cloneDeep } from 'lodash-es';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { parseObject, stringifyObject } from '@/platform/files/map-json';
import { activeBlockOf, LASER_SCOPES } from '@/protocol/element-parameters';
import type { Material } from '@/protocol/materials';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import '@/project/testing/fake-host';
import { createMachine, type ScriptedMachine } from '../testing/scripted-machine';
import { DataSourceManage } from './data-source-manage';
import type { ProcessingDataSource } from './processing-data-source';
import type { ElementSummary } from './records';
import { transformMaterialData } from '@/platform/transform-material-data';

const { VECTOR_CUTTING, VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, BITMAP_ENGRAVING } = PROCESSING_TYPE;

const row = (type: string, values: object) => ({
  deviceMode: { code: 'Marlo' },
  processingMode: { code: 'LASER_PLANE' },
  processingType: { code: type },
  laserPower: { code: '20' },
  planType: { code: 'official' },
  ...values,
});
const STORED_PLYWOOD = {
  id: 7,
  channel: '/qarro/',
  thickness: 3,
  diameter: 30,
  name: { en: 'Plywood' },
  images: ['a.png'],
  kvxUsed: ['deviceDynamicFields'],
  deviceDynamicFields: { Marlo: { airPressure: 2 } },
  machineParas: [
    row(VECTOR_CUTTING, { power: 90, speed: 8, repeat: 2 }),
    row(VECTOR_CUTTING, { power: 70, speed: 4, planType: { code: 'blue' } }),
    row(FILL_VECTOR_ENGRAVING, { power: 60, speed: 0, density: { name: '300' }, laserPower: { code: '40' } }),
  ],
};

const rect = (id: string, isFill = false): ElementSummary => ({ id, type: 'RECT', isFill });
let machine: ScriptedMachine;
let source: ProcessingDataSource;
/** In the machine's words. */
const plywood = () =>
  transformMaterialData({
    identifier: 'Marlo',
    power: [10, 20],
    deviceMode: 'LASER_PLANE',
    materialList: [STORED_PLYWOOD],
    defaultElementValues: machine.elementDataValues,
  })[0];
const partOf = (id: string) => {
  const element = source.getProcessingData()[id];
  return element.data[element.processingType];
};
const select = (...elements: ElementSummary[]) => (source.elements = elements);

beforeEach(() => {
  machine = createMachine();
  DataSourceManage.init(machine, new Map(), () => {});
  source = DataSourceManage.dataSource!;
  source.canvasManager = undefined;
  source.canvasId = 'one';
});

describe('device values', () => {
  it.each([
    ['diameter', 30, { diameter: 30, perimeter: 94.2 }],
    ['perimeter', 100, { diameter: 31.8, perimeter: 100 }],
    ['diameter', null, { diameter: null, perimeter: null }],
  ])('keeps %s %s and its counterpart together', (key, value, expected) => {
    source.setDeviceFormValues(key, value);
    expect(source.currentModeData).toMatchObject(expected);
  });

  it('keeps the material in another mode, and finds another way for what that mode can’t do', () => {
    select(rect('a'), { id: 'b', type: 'BITMAP' });
    source.setProcessDataValues('speed', 90);
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    expect(source.currentModeData).toMatchObject({ material: 7, thickness: 3, airPressure: 2 });
    source.setDeviceFormValues('mode', { value: PROCESSING_MODE.LASER_CYLINDER });
    expect(source.getDeviceFormValues()).toMatchObject({ mode: 'LASER_CYLINDER', material: 7, diameter: 30 });
    expect(source.currentModeData).not.toHaveProperty('airPressure');
    expect(source.getProcessingData().a.processingType).toBe(VECTOR_ENGRAVING);
    expect(source.getProcessingData().b.processingType).toBe(BITMAP_ENGRAVING);
  });

  it('works on elements as before when a mode comes back that can do it, unless the user has chosen otherwise', () => {
    const change = (mode: string) => source.setDeviceFormValues('mode', mode);
    const typeOf = (id: string) => source.getProcessingData()[id].processingType;
    select(rect('a'), rect('b'));
    for (const id of ['a', 'b']) source.setProcessingType(id, VECTOR_CUTTING);
    change(PROCESSING_MODE.LASER_CYLINDER);
    source.setProcessingType('b', FILL_VECTOR_ENGRAVING);
    change(PROCESSING_MODE.LASER_PLANE);
    expect(['a', 'b'].map(typeOf)).toEqual([VECTOR_CUTTING, FILL_VECTOR_ENGRAVING]);
  });

  it('cuts with as many passes as before, but once on a conveyor', () => {
    const repeats = () => ['a', 'b'].map(id => Object.values(partOf(id).parameter)[0]!.repeat);
    select(rect('a'), rect('b'));
    source.setProcessDataValues('repeat', 9);
    source.setDeviceFormValues('mode', PROCESSING_MODE.LASER_CONVEYOR_FEEDER);
    expect(repeats()).toEqual([1, 1]);
    select(rect('b'));
    source.setProcessDataValues('repeat', 4);
    source.setDeviceFormValues('mode', PROCESSING_MODE.LASER_CYLINDER);
    source.setDeviceFormValues('mode', PROCESSING_MODE.LASER_PLANE);
    expect(repeats()).toEqual([9, 4]);
  });

  it('cuts with as many passes as before after a job on a conveyor, also copies and what was changed there', () => {
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    source.setProcessingType('a', VECTOR_ENGRAVING);
    source.setProcessDataValues('repeat', 3);
    source.setDeviceFormValues('mode', PROCESSING_MODE.LASER_CONVEYOR_FEEDER);
    void source.currentDeviceData;
    source.setProcessDataValues('power', 33);
    source.resetObjProcessingData('a', cloneDeep(source.getProcessingData().a));
    source.setDisplays({
      sourceCanvasId: 'one',
      targetCanvasId: 'one',
      displayJSONs: [{ ...rect('copy'), sourceId: 'a' }],
    });
    source.setDeviceFormValues('mode', PROCESSING_MODE.LASER_PLANE);
    for (const { data } of Object.values(source.getProcessingData()))
      expect([VECTOR_CUTTING, VECTOR_ENGRAVING].map(type => activeBlockOf(data[type]).repeat)).toEqual([2, 3]);
  });
});

describe('what a mode or machine can’t do', () => {
  const { LASER_PLANE, LASER_CYLINDER, LASER_CONVEYOR_FEEDER, RELIEF_PROCESS } = PROCESSING_MODE;
  const elements = [rect('a')];
  const inMode = (mode: string) => {
    select(...elements);
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setProcessDataValues('repeat', 4);
    source.setDeviceFormValues('mode', mode);
  };
  const cut = () => source.getProcessingData().a.processingType;
  const repeat = () => activeBlockOf(partOf('a')).repeat;

  const ways: Record<string, () => void> = {
    'a file': () => {
      const text = stringifyObject(source.projectData);
      source.data = {};
      source.setProjectData(parseObject(text), [{ id: 'one', displays: elements }]);
      source.setDeviceFormValues('mode', LASER_PLANE);
    },
    'a file, and another machine': () => {
      const text = stringifyObject(source.projectData);
      source.data = {};
      source.setProjectData(parseObject(text), [{ id: 'one', displays: elements }]);
      const other = createMachine('Halde');
      Object.assign(other, { deviceDataValues: { [LASER_PLANE]: {} } });
      DataSourceManage.update(other);
      const displays = [{ ...source.getProcessingData().a, id: 'a' }];
      const { mode, data } = source.data.one;
      const parameters = { identifier: 'Halde', power: 10, defaultElementValues: other.elementDataValues };
      source.resetData([{ id: 'one', mode, data, displays }], parameters, {});
    },
    'the clipboard, in another project': () => {
      const displays = parseObject(stringifyObject({ far: source.getProcessingData().a }));
      source.removeCanvas('one');
      const copied = { machine: '', material: 0, displays };
      const displayJSONs = [{ ...rect('a'), sourceId: 'far' }];
      source.setDisplays({ sourceCanvasId: 'x', targetCanvasId: 'one', displayJSONs, copied, isOwnMachine: true });
    },
    'a canvas where that can be done': () => {
      source.canvasId = 'two';
      const displayJSONs = [{ ...rect('a'), sourceId: 'a' }];
      source.setDisplays({ sourceCanvasId: 'one', targetCanvasId: 'two', displayJSONs });
    },
  };
  it.each(Object.keys(ways))('is done again after %s', way => {
    for (const mode of [LASER_CYLINDER, LASER_CONVEYOR_FEEDER]) {
      source.data = {};
      DataSourceManage.update(machine);
      source.canvasId = 'one';
      inMode(mode);
      if (mode === LASER_CYLINDER) expect(cut()).toBe(VECTOR_ENGRAVING);
      else expect(repeat()).toBe(1);
      ways[way]();
      expect([cut(), repeat()]).toEqual([VECTOR_CUTTING, 4]);
    }
  });

  it('stays as it is where nothing of its kind can be done, though something is undone on another canvas', () => {
    inMode(RELIEF_PROCESS);
    source.canvasId = 'two';
    source.checkProcessingType();
    source.canvasId = 'one';
    source.setDeviceFormValues('mode', LASER_PLANE);
    expect(cut()).toBe(VECTOR_CUTTING);
  });

  it('doesn’t seem possible: a conveyor goes once, whatever is typed, chosen or read', () => {
    inMode(LASER_CONVEYOR_FEEDER);
    source.setProcessDataValues('repeat', 7);
    expect(source.getProcessDataValues().repeat).toBe(1);
    source.setProcessDataValues('materialType', { type: 'customize', data: {} });
    expect(Object.keys(source.getProcessDataValues())).not.toContain('repeatBefore');
    source.setDeviceFormValues('mode', LASER_PLANE);
    expect(repeat()).toBe(7);
    const stored = source.projectData;
    Object.assign(stored.get('one')!, { mode: LASER_CONVEYOR_FEEDER });
    source.setProjectData(stored, [{ id: 'one', displays: elements }]);
    expect(repeat()).toBe(1);
  });
});

describe('materials', () => {
  it('reads the rows for this machine and power, and the fields that a material adds', () => {
    const material = plywood();
    expect(Object.keys(material.processingData!)).toEqual([VECTOR_CUTTING]);
    expect(material).toMatchObject({ image: 'a.png', airPressure: 2, kvxUsed: ['airPressure'] });
  });

  it('leaves the user the diameter that was measured, but takes its own along when it goes', () => {
    const material = plywood();
    const diameters = [{ ...material, id: 8, diameter: null }, material, { ...material, id: 8, diameter: null }].map(
      next => {
        source.setDeviceFormValues('material', next);
        return source.currentModeData.diameter as unknown;
      },
    );
    expect(diameters).toEqual([null, 30, null]);
    source.setDeviceFormValues('diameter', 82);
    source.setDeviceFormValues('material', { ...material, id: 9, diameter: null });
    expect(source.currentModeData).toMatchObject({ diameter: 82, perimeter: 257.6 });
  });

  it('recommends values, which any single change turns into the user’s own', () => {
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'official', power: 90, speed: 8, repeat: 2 });
    source.setProcessDataValues('speed', 500);
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'customize', power: 90, speed: 500 });
    expect(partOf('a').parameter.official).toMatchObject({ speed: 8 });

    const [, blue] = plywood().processingData![VECTOR_CUTTING] as unknown[];
    source.setProcessDataValues('materialType', { type: 'blue', data: blue });
    expect(partOf('a')).toMatchObject({ materialType: 'official', planType: 'blue' });
    source.setDeviceFormValues('material', { id: 0 });
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'customize', power: 70, speed: 4 });
    expect(partOf('a').parameter).not.toHaveProperty('official');
  });

  it('lets go of what the user’s own material has recommended, too, once another one speaks', () => {
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    const material = plywood();
    const own = { id: 'mine', planType: 'official', power: 70, speed: 4 };
    const saying = (id: number, row: object) => ({ ...material, id, processingData: { [VECTOR_CUTTING]: [row] } });
    source.setDeviceFormValues('material', { ...saying(8, own), channel: '/user/' });
    source.setProcessDataValues('materialType', { type: 'mine', data: own });
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'mine', power: 70, speed: 4 });
    source.setDeviceFormValues('material', saying(9, { planType: 'official', power: 50 }));
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'official', power: 50, speed: 10 });
  });

  it('says it anew to what is copied to a canvas with another mode, but takes back nothing that was set on it', () => {
    const material = plywood();
    const inMode = (power: number) => ({ ...material, processingData: { [VECTOR_ENGRAVING]: [{ power, speed: 50 }] } });
    source.canvasId = 'two';
    source.setDeviceFormValues('mode', PROCESSING_MODE.LASER_CYLINDER);
    source.setDeviceFormValues('material', inMode(30));
    source.canvasId = 'one';
    select(rect('own'), rect('a'));
    source.setDeviceFormValues('material', inMode(60));
    select(rect('own'));
    source.setProcessDataValues('power', 77);
    const displayJSONs = ['a', 'own'].map(id => ({ ...rect(`copy of ${id}`), sourceId: id }));
    source.setDisplays({ sourceCanvasId: 'one', targetCanvasId: 'two', displayJSONs });
    const powers = Object.values(source.data.two.displays).map(
      ({ data }) => activeBlockOf(data[VECTOR_ENGRAVING]).power,
    );
    expect(powers).toEqual([30, 77]);
  });

  it('restores the recommendation from its square of the test card, and takes any other as own values', () => {
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    source.setMatrixParamFromOutside({ processingType: VECTOR_CUTTING, matrix: { power: 50, speed: 20 } });
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'customize', power: 50, speed: 20, repeat: 2 });
    source.setMatrixParamFromOutside({ processingType: VECTOR_CUTTING, matrix: { power: 90, speed: 8 } });
    expect(source.getProcessDataValues()).toMatchObject({ materialType: 'official', power: 90, speed: 8 });
  });
});

describe('elements', () => {
  it.each([
    [
      [null, 80],
      [20, 80],
    ],
    [
      [null, 10],
      [20, 60],
    ],
    [
      [30, null],
      [30, 60],
    ],
    [
      [70, null],
      [20, 60],
    ],
    [
      [null, null],
      [20, 60],
    ],
    [
      [5, 10],
      [5, 10],
    ],
  ])('changes a power range by %j', (change, expected) => {
    expect(source.transformProcessParamValues('powerMinMaxRange', change, [60, 20])).toEqual(expected);
  });

  it('lets the power of a grey picture end at the power that is set', () => {
    Object.assign(machine.elementDataValues[BITMAP_ENGRAVING], { powerMinMaxRange: [20, 30] });
    select({ id: 'a', type: 'BITMAP' });
    source.setProcessDataValues('power', 80);
    expect(partOf('a').parameter.customize).toMatchObject({ power: 80, powerMinMaxRange: [20, 80] });
    source.setProcessDataValues('matrixParam', { power: 10, speed: 90 });
    expect(partOf('a').parameter.customize).toMatchObject({ power: 10, speed: 90, powerMinMaxRange: [10, 10] });
  });

  it('shows null where the selected differ, and groups what is processed alike', () => {
    select(rect('a'), rect('b'), rect('c'), rect('d'));
    select(rect('b'));
    source.setProcessDataValues('speed', 90);
    select(rect('c'));
    source.setProcessDataValues('processIgnore', true);
    select(rect('a'), rect('b'));
    expect(source.getProcessDataValues()).toMatchObject({ speed: null, power: 20 });
    expect(source.getProcessDataList('one', ['c', 'b', 'a', 'd']).map(({ displayIds }) => displayIds)).toEqual([
      ['a', 'd'],
      ['b'],
      ['c'],
    ]);
  });

  it('brings stored projects up to date', () => {
    const customize = { power: 55, speed: 33 };
    const element = {
      isFill: false,
      type: 'RECT',
      processingType: 'GONE',
      data: { [VECTOR_ENGRAVING]: { materialType: '', parameter: { customize }, processIgnore: true } },
    };
    const empty = { isFill: true, type: 'RECT', data: {} };
    const stored = new Map([
      [
        'one',
        {
          mode: 'LASER_PLANE',
          data: { LASER_PLANE: { material: 99 } },
          displays: new Map([
            ['a', element],
            ['b', empty],
            ['gone', element],
          ]),
        },
      ],
    ]);
    source.setProjectData(stored as never, [{ id: 'one', displays: [rect('a'), rect('b', true)] }], []);
    source.batchUpdateOfficialMaterial([], []);
    const { a, b, gone } = source.getProcessingData();
    expect(gone).toBeUndefined();
    expect(a).toMatchObject({ processingType: VECTOR_ENGRAVING, processIgnore: true });
    expect(a.data[VECTOR_ENGRAVING].parameter.customize).toEqual({ ...customize, repeat: 1 });
    // Its material isn't known here: it must not burn without power and speed.
    expect(b.data[FILL_VECTOR_ENGRAVING]).toMatchObject({
      materialType: 'customize',
      parameter: { customize: { power: 30, speed: 200 } },
    });
  });

  it('reads the values of a mask, which comes back as an element when it is released', () => {
    const data = { [VECTOR_CUTTING]: { materialType: 'customize', parameter: { customize: { power: 77 } } } };
    const record = { isFill: false, type: 'RECT', processingType: VECTOR_CUTTING, data };
    const stored = { one: { mode: PROCESSING_MODE.LASER_PLANE, data: {}, displays: new Map([['cut', record]]) } };
    const picture = { id: 'photo', type: 'BITMAP', mask: rect('cut') };
    source.setProjectData(stored as never, [{ id: 'one', displays: [picture] }]);
    expect(source.data.one.displays.cut).toMatchObject({ processingType: VECTOR_CUTTING });
  });

  it('gives copies on a canvas without material the values that were shown', () => {
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    source.setDisplays({
      sourceCanvasId: 'one',
      targetCanvasId: 'two',
      displayJSONs: [{ ...rect('copy'), sourceId: 'a' }],
    });
    const copy = source.data.two.displays.copy.data[VECTOR_CUTTING];
    expect(copy.materialType).toBe('customize');
    expect(copy.parameter).toEqual({ customize: { power: 90, speed: 8, repeat: 2 } });
  });

  it('leaves copies beside their original its values, whatever was copied before', () => {
    source.canvasId = 'two';
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    source.setProcessDataValues('power', 55);
    source.setDisplays({
      // The clipboard still holds something of the first canvas, which has no material.
      sourceCanvasId: 'one',
      targetCanvasId: 'two',
      displayJSONs: [{ ...rect('copy'), sourceId: 'a' }],
    });
    expect(partOf('copy')).toEqual(partOf('a'));
    expect(partOf('copy').parameter.customize).toMatchObject({ power: 55 });
  });

  it.each([
    ['for the same machine all that was set', true, { power: 90, speed: 8, repeat: 2 }],
    ['for another one the way of processing, without what a material recommends', false, { power: 100, speed: 10 }],
  ])('takes from another project %s', (_, isOwnMachine, customize) => {
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    const copied = { machine: '', material: 7, displays: { far: structuredClone(source.getProcessingData().a) } };
    const displayJSONs = [{ ...rect('copy'), sourceId: 'far' }];
    source.setDisplays({ sourceCanvasId: 'far', targetCanvasId: 'two', displayJSONs, copied, isOwnMachine });
    const { copy } = source.data.two.displays;
    expect(copy.processingType).toBe(VECTOR_CUTTING);
    expect(copy.data[VECTOR_CUTTING]).toMatchObject({ materialType: 'customize', parameter: { customize } });
  });
});

it('engraves the labels of a test grid, also where all that is new is cut', () => {
  Object.assign(machine, { processingTypes: [...machine.processingTypes].reverse() });
  select(rect('square'), rect('label'));
  expect(partOf('label')).toBe(source.getProcessingData().label.data[VECTOR_CUTTING]);
  source.updateParamTest({
    testDisplays: [{ id: 'square', value: { power: 55 } }],
    textDisplays: { ids: ['label'], processingType: VECTOR_ENGRAVING, value: { power: 20 } },
  });
  const { square, label } = source.getProcessingData();
  expect([square, label].map(({ processingType }) => processingType)).toEqual([VECTOR_CUTTING, VECTOR_ENGRAVING]);
});

describe('another machine', () => {
  /** One that can't cut. */
  const engraver = createMachine('Halde');
  Object.assign(engraver, {
    processingTypes: engraver.processingTypes.filter(({ value }) => value !== VECTOR_CUTTING),
  });
  const changeTo = (
    next: ScriptedMachine,
    left?: ReturnType<ProcessingDataSource['whatIsLeft']>,
    materials: Record<string, Material> = {},
  ) => {
    const before = [...source.projectData].map(([id, { mode, data, displays }]) => ({
      id,
      mode,
      data: data[mode],
      displays: [...displays].map(([element, record]) => ({ ...record, id: element })),
    }));
    const { id: identifier } = next.config;
    DataSourceManage.update(next);
    source.resetData(before, { identifier, power: 10, defaultElementValues: next.elementDataValues }, materials, left);
  };

  it('keeps what it can do, and replaces the rest', () => {
    select(rect('a'), rect('b', true));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setProcessDataValues('speed', 90);
    changeTo(engraver);
    expect(source.getProcessingData().a).toMatchObject({ processingType: VECTOR_ENGRAVING });
    expect(source.getProcessingData().b.data[FILL_VECTOR_ENGRAVING].parameter.customize!.speed).toBe(90);
  });

  it('begins with its own values where a material has recommended others for the one before', () => {
    select(rect('a'), rect('b'));
    for (const id of ['a', 'b']) source.setProcessingType(id, VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    select(rect('b'));
    source.setProcessDataValues('power', 75);
    const cutter = createMachine('Cutter');
    Object.assign(cutter.elementDataValues[VECTOR_CUTTING], { power: 50, speed: 20, repeat: 1 });
    changeTo(cutter);
    expect(partOf('a')).toMatchObject({
      materialType: 'customize',
      parameter: { customize: { power: 50, speed: 20 } },
    });
    expect(partOf('b')).toMatchObject({
      materialType: 'customize',
      parameter: { customize: { power: 75, speed: 20 } },
    });
  });

  it('doesn’t cut out what was engraved, though all that is new there is cut', () => {
    const cutter = createMachine('Cutter');
    const types = cutter.processingTypes.filter(({ isFill }) => !isFill).reverse();
    Object.assign(cutter, { processingTypes: types });
    select(rect('letter', true));
    changeTo(cutter);
    select(rect('new'));
    const { letter, new: added } = source.getProcessingData();
    expect([letter.processingType, added.processingType]).toEqual([VECTOR_ENGRAVING, VECTOR_CUTTING]);
  });

  it('finds lines and areas as they were before a printer, to which they are all the same', () => {
    const printer = createMachine('KM410');
    const print = { value: 'PRINT', label: '', color: '', imageType: 'VECTOR', modes: [PROCESSING_MODE.LASER_PLANE] };
    Object.assign(printer, { processingTypes: [print], elementDataValues: { PRINT: {} } });
    select(rect('a'), rect('b', true));
    source.setProcessingType('a', VECTOR_CUTTING);
    changeTo(printer);
    expect(source.getProcessingData()).toMatchObject({
      a: { processingType: 'PRINT' },
      b: { processingType: 'PRINT' },
    });
    changeTo(engraver);
    expect(source.getProcessingData()).toMatchObject({
      a: { isFill: false, processingType: VECTOR_ENGRAVING },
      b: { isFill: true, processingType: FILL_VECTOR_ENGRAVING },
    });
  });

  it('comes back to its own values, but to the ways of processing that were chosen last', () => {
    select(rect('a'), rect('b'));
    for (const id of ['a', 'b']) source.setProcessingType(id, VECTOR_CUTTING);
    source.setProcessDataValues('power', 77);
    const left = source.whatIsLeft();
    changeTo(createMachine('Cutter'));
    source.setProcessDataValues('power', 33);
    select(rect('a'));
    source.setProcessDataValues('processingType', VECTOR_ENGRAVING);
    source.setProcessDataValues('processIgnore', true);
    changeTo(engraver);
    changeTo(machine, left);
    expect(source.getProcessingData()).toMatchObject({
      a: { processingType: VECTOR_ENGRAVING, processIgnore: true },
      b: { processingType: VECTOR_CUTTING, processIgnore: false },
    });
    expect(partOf('b').parameter.customize).toMatchObject({ power: 77 });
  });

  it('comes back to its own values, but works on what lies there now', () => {
    const machineParas = [row(VECTOR_CUTTING, { power: 44, laserPower: { code: '10' } })];
    const acrylic = { ...STORED_PLYWOOD, id: 8, diameter: undefined, machineParas };
    select(rect('a'));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    source.setDeviceFormValues('diameter', 60);
    source.setDeviceFormValues('airPressure', 5);
    const left = source.whatIsLeft();
    changeTo(engraver);
    source.setDeviceFormValues('diameter', 80);
    const back = source.whatIsLeft();
    changeTo(machine, structuredClone(left));
    expect(source.currentModeData).toMatchObject({ material: 7, diameter: 80, perimeter: 251.3, airPressure: 5 });
    expect(partOf('a').parameter.official).toMatchObject({ power: 90 });

    changeTo(engraver, back);
    source.setDeviceFormValues('material', { id: 8, processingData: {} });
    changeTo(machine, left, { 8: acrylic });
    expect(source.currentModeData).toMatchObject({ material: 8, diameter: 80 });
    expect(partOf('a').parameter.official).toMatchObject({ power: 44 });
  });

  it('leaves the first one’s parameters, material and looks to come back to, and adds what is new since', () => {
    const looks = [{ id: 'a', config: { isFill: false, lineColor: 0xff0000 } }];
    const update = vi.fn();
    const canvas = { getMultiDisplayConfig: () => looks, updateMultiDisplayConfig: update, updateDisplayConfig() {} };
    source.canvasManager = { getCanvas: () => canvas } as never;
    select(rect('a'), rect('b', true));
    source.setProcessingType('a', VECTOR_CUTTING);
    source.setDeviceFormValues('material', plywood());
    source.setProcessDataValues('speed', 90);
    source.setDeviceFormValues('airPressure', 5);
    const before = structuredClone(source.data);
    const left = source.whatIsLeft();

    changeTo(engraver);
    select(rect('a'), rect('new'));
    source.setProcessDataValues('speed', 33);
    changeTo(machine, left);
    const { new: added, ...known } = source.getProcessingData();
    expect({ one: { ...source.data.one, displays: known } }).toEqual(before);
    expect(added.data[VECTOR_CUTTING]).toMatchObject({
      materialType: 'official',
      parameter: { official: { power: 90 } },
    });
    expect(source.getOfficialMaterial()).toMatchObject({ id: 7 });
    expect(update).toHaveBeenLastCalledWith(looks);
  });
});

describe('settings from outside', () => {
  const wild = { power: 5000, repeat: 1000, speed: 'quick', density: 1e6, powerMinMaxRange: [10, 5000] };
  const tamed = { power: 100, repeat: 20, speed: 200, density: 500, powerMinMaxRange: [10, 100] };

  beforeEach(() => {
    Object.assign(machine, {
      getPowerScope: () => LASER_SCOPES.power,
      getRepeatScope: () => LASER_SCOPES.repeat,
      parameterScopes: LASER_SCOPES,
    });
    Object.assign(machine.elementDataValues[BITMAP_ENGRAVING], { powerMinMaxRange: [20, 30] });
    DataSourceManage.update(machine);
  });

  it.each([
    [wild, tamed],
    [{ power: 70 }, { power: 70, powerMinMaxRange: [20, 70] }],
    [{ power: 70, powerMinMaxRange: ['dark', 50] }, { powerMinMaxRange: [20, 30] }],
  ])('are kept within what the machine can do: %j', (data, expected) => {
    select({ id: 'a', type: 'BITMAP' });
    source.setProcessDataValues('materialType', { type: 'a scheme', data });
    expect(source.getProcessDataValues()).toMatchObject(expected);
  });

  it('are so in a project, too', () => {
    const record = {
      type: 'BITMAP',
      processingType: BITMAP_ENGRAVING,
      data: { [BITMAP_ENGRAVING]: { materialType: 'customize', parameter: { customize: wild } } },
    };
    const stored = { one: { mode: PROCESSING_MODE.LASER_PLANE, data: {}, displays: new Map([['a', record]]) } };
    source.setProjectData(stored as never, [{ id: 'one', displays: [{ id: 'a', type: 'BITMAP' }] }]);
    expect(source.data.one.displays.a.data[BITMAP_ENGRAVING].parameter.customize).toMatchObject(tamed);
  });
});
