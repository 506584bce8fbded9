import { pickBy } from 'lodash-es';
import { expect, it } from 'vitest';
import '@/project/testing/fake-host';
import { parseObject, stringifyObject } from '@/platform/files/map-json';
import { transformMaterialData } from '@/platform/transform-material-data';
import { activeBlockOf, type ElementParameters } from '@/protocol/element-parameters';
import { OFFICIAL_MATERIAL_CHANNEL, USER_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import { createMachine, type ScriptedMachine } from '../testing/scripted-machine';
import { DataSourceManage } from './data-source-manage';

const { LASER_PLANE, LASER_CYLINDER, LASER_CONVEYOR_FEEDER } = PROCESSING_MODE;
const MODES = [LASER_PLANE, LASER_CYLINDER, LASER_CONVEYOR_FEEDER];
const NAMES = ['power', 'speed', 'repeat', 'density', 'kerfDistance'];
const TYPES = [PROCESSING_TYPE.VECTOR_CUTTING, PROCESSING_TYPE.VECTOR_ENGRAVING, PROCESSING_TYPE.FILL_VECTOR_ENGRAVING];

type Named = Record<string, number>;
/** What has been said about one way of processing, the last at the end. */
type Said = { by: 'user' | 'material' | 'machine'; values: Named }[];

const isUsers = (said: Said, name: string) => said.findLast(({ values }) => name in values)?.by === 'user';

/** Who has spoken last counts. What a material has said counts until another one speaks, or the machine is another. */
function expected(said: Said, defaults: Named): Named {
  const valueOf = (name: string): number => {
    let isOver = false;
    for (const { by, values } of said.toReversed()) {
      if (name in values) return by === 'material' && isOver ? defaults[name] : values[name];
      if (by !== 'user') isOver = true;
    }
    return defaults[name];
  };
  return Object.fromEntries(Object.keys(defaults).map(name => [name, valueOf(name)]));
}

/** No two of them are alike, so that each value tells where it is from. */
let last = 1;
const next = () => ++last;
const some = (random: Random): Named =>
  Object.fromEntries(NAMES.filter(() => random.chance()).map(name => [name, next()]));

function machineOf(id: string): ScriptedMachine {
  const machine = createMachine(id);
  const values = () => Object.fromEntries(NAMES.map(name => [name, next()]));
  return Object.assign(machine, {
    elementDataValues: Object.fromEntries(TYPES.map(type => [type, values()])),
    getSpeedScope: () => ({}),
  });
}

const materialOf = (id: number, random: Random): Material => ({
  id,
  channel: random.chance(0.8) ? OFFICIAL_MATERIAL_CHANNEL : USER_MATERIAL_CHANNEL,
  machineParas: ['Marlo', 'Cutter'].flatMap(code =>
    [LASER_PLANE, LASER_CYLINDER].flatMap(mode =>
      TYPES.filter(() => random.chance(0.6)).map(type => ({
        id: next(),
        deviceMode: { code },
        processingMode: { code: mode },
        processingType: { code: type },
        laserPower: { code: '20' },
        ...some(random),
      })),
    ),
  ),
});

/** A canvas with one element, what may happen to that, and the book of all that has been said about it. */
function openCanvas(random: Random) {
  last = 1;
  const machines = [machineOf('Marlo'), machineOf('Cutter')];
  let [machine] = machines;
  const materials = [1, 2, 3].map(id => materialOf(id, random));
  DataSourceManage.init(machine, new Map(), () => {});
  const source = DataSourceManage.dataSource!;
  source.canvasManager = undefined;
  source.canvasId = 'one';
  const rect = { id: 'a', type: 'RECT', isFill: false };
  source.elements = [rect];
  const said: Record<string, Said> = Object.fromEntries(TYPES.map(type => [type, []]));

  const parameters = () => ({
    identifier: machine.config.productID,
    power: 20,
    defaultElementValues: machine.elementDataValues,
  });
  const inWords = (id: unknown) =>
    transformMaterialData({
      ...parameters(),
      deviceMode: source.data.one.mode,
      materialList: materials.filter(material => material.id === id),
    })[0] as Material | undefined;
  /** Without a word from the material, the user keeps what there is; in another mode, also what was set on it. */
  const hear = (material?: Material, isSame = false) => {
    for (const type of TYPES) {
      const [row] = (material?.processingData?.[type] ?? []) as Named[];
      const values = Object.fromEntries(NAMES.flatMap(name => (row && name in row ? [[name, row[name]]] : [])));
      const isFollowed = said[type].at(-1)?.by === 'material';
      if (isSame && !isFollowed && Object.keys(values).some(name => isUsers(said[type], name))) continue;
      said[type].push({ by: Object.keys(values).length ? 'material' : 'user', values });
    }
  };
  const choose = (id: unknown) => {
    const material = inWords(id);
    const isSame = material?.id === source.currentModeData.material;
    source.setDeviceFormValues('material', material ?? { id: 0 });
    hear(material, isSame);
  };

  const open = (stored: typeof source.projectData) => {
    source.data = {};
    source.setProjectData(stored, [{ id: 'one', displays: [rect] }]);
  };

  const steps: Record<string, () => void> = {
    set() {
      const { processingType: type } = source.getProcessingData().a;
      const [name, value] = [random.pick(NAMES), next()];
      source.setProcessDataValues(name, value);
      said[type].push({ by: 'user', values: { [name]: value } });
    },
    type: () => source.setProcessDataValues('processingType', random.pick(TYPES)),
    material: () => choose(random.below(4)),
    mode() {
      source.setDeviceFormValues('mode', random.pick(MODES));
      if (source.currentModeData.material) choose(source.currentModeData.material);
    },
    machine() {
      const before = [...source.projectData].map(([id, { mode, data, displays }]) => ({
        id,
        mode,
        data: data[mode],
        displays: [...displays].map(([element, record]) => ({ ...record, id: element })),
      }));
      machine = machines[1 - machines.indexOf(machine)];
      DataSourceManage.update(machine);
      for (const type of TYPES) said[type].push({ by: 'machine', values: {} });
      source.resetData(before, parameters(), Object.fromEntries(materials.map(one => [one.id, one])));
      const material = source.currentModeData.material ? inWords(source.currentModeData.material) : undefined;
      if (material) hear(material);
    },
    'save and open': () => open(parseObject(stringifyObject(source.projectData))),
    /** One that knows only the blocks, whatever else it leaves as it was. */
    'change it in an older version'() {
      const stored: typeof source.projectData = parseObject(stringifyObject(source.projectData));
      const { data, processingType: type } = stored.get('one')!.displays.get('a')!;
      const speed = next();
      const customize = { ...activeBlockOf(data[type]), speed };
      Object.assign(data[type], { materialType: 'customize', parameter: { customize } });
      said[type].push({ by: 'user', values: { speed } });
      open(stored);
    },
    'open what an older version has made'() {
      if (source.data.one.mode === LASER_CONVEYOR_FEEDER) return;
      const stored = source.projectData;
      for (const [type, part] of Object.entries(stored.get('one')!.displays.get('a')!.data)) {
        delete part.advised;
        delete part.own;
        const defaults = machine.elementDataValues[type];
        const values = pickBy(activeBlockOf(part) as Named, (value, name) => value !== defaults[name]);
        said[type] = [{ by: part.materialType === 'customize' ? 'user' : 'material', values }];
      }
      open(stored);
    },
  };

  /** What has to burn now, by way of processing. */
  const expectedValues = (type: string): Named => {
    const values = expected(said[type], machine.elementDataValues[type] as Named);
    return source.data.one.mode === LASER_CONVEYOR_FEEDER ? { ...values, repeat: 1 } : values;
  };
  return { source, steps, expectedValues };
}

it('lets count what the user has set, then what the material recommends, then what the machine begins with', () =>
  inRandomRounds({ rounds: 200 }, random => {
    const { source, steps, expectedValues } = openCanvas(random);
    const done: string[] = [];
    for (let step = 0; step < 12; step++) {
      const name = random.pick(Object.keys(steps));
      done.push(name);
      steps[name]();
      const { data }: ElementParameters = source.getProcessingData().a;
      for (const type of TYPES)
        expect(activeBlockOf(data[type]), `${type} after ${done.join(', ')}`).toEqual(expectedValues(type));
    }
  }));
