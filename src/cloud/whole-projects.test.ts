// @vitest-environment happy-dom
import { files, host } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { omit, sortBy } from 'lodash-es';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { ElementRecord } from '@/canvas/model/record';
import { startOnline } from '@/cloud/testing/online';
import { BatchTemplateService } from '@/library/batch/batch-template-service';
import { Ledger, type RowJob } from '@/library/batch/data/ledger';
import { readBatchData } from '@/library/batch/data/stored-form';
import { delay } from '@/platform/async';
import { useMessageStore } from '@/platform/message-store';
import { parseObject, stringifyObject } from '@/platform/files/map-json';
import { DataSourceManage } from '@/processing/parameters/data-source-manage';
import { createMachine } from '@/processing/testing/scripted-machine';
import { announceChange } from '@/project/announce-change';
import { QCanvasManager } from '@/project/canvases/registry';
import { hasUnsavedChanges, visibleCanvases } from '@/project/document/live-document';
import { addFeature } from '@/project/feature';
import { neighbours } from '@/project/neighbours';
import { useProjectStore } from '@/project/stores/project-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CloudFileParser } from '@/recovery/copy-records';
import { useProjectStorage } from '@/recovery/project-storage';
import { extraChannelsMap, forgetProject } from '@/recovery/stored-resources';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { inRandomRounds, limitOf, Random } from '../../tests/helpers/random';
import { cloud } from './feature';
import { readProjectFile, uploadProjectFile } from './project-file';
import { firstUploadProject } from './sync/first-upload';

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
  await openEditor();
  host.answer = () => undefined;
  // As in a browser: lodash hands files on as they are.
  for (const kind of [Blob, File])
    Object.defineProperty(kind.prototype, Symbol.toStringTag, { value: kind.name, configurable: true });
});
afterAll(() => online.stop());

const FILE = '/home/plan.kvx';

const picture = (sign: string, length = 9) => `data:image/png;base64,${btoa(sign.padEnd(length, sign))}`;

/** Everything that a canvas may hold, some of it out of reach or from a newer version. */
const KINDS: Record<string, (id: string) => ElementRecord> = {
  shape: () => ({}),
  photo: id => ({ type: 'BITMAP', base64: picture(id) }),
  largePhoto: id => ({ type: 'BITMAP', base64: picture(id, 20_000) }),
  photoElsewhere: id => ({ type: 'BITMAP', base64: `https://storage.example/u/${id}.akvx` }),
  ink: id => ({ type: 'BITMAP', base64: picture(id), extraChannels: { id, value: [{ name: 'white', data: id }] } }),
  masked: id => ({ type: 'BITMAP', base64: picture(id), mask: rectangle(`${id}-mask`) }),
  longPath: () => ({ type: 'PATH', dPath: `M0 0${'L5 5L9 0'.repeat(2500)}Z` }),
  ofNewerVersion: id => ({ type: 'HOLOGRAM', depth: id }),
};

const isPhoto = ({ type }: ElementRecord) => type === 'BITMAP';

function makeTable(random: Random, elements: readonly ElementRecord[]) {
  const first = random.pick(elements);
  const chosen = elements.filter(element => element === first || random.chance());
  const variables = chosen.map(element => ({ element, id: element.id! }));
  const attr = { fitType: 'fit', align: 'center' };
  const job = () => ({ id: crypto.randomUUID(), isFinished: random.chance() });
  const contentOf = (element: ElementRecord, order: number) =>
    isPhoto(element)
      ? { base64: picture(`${order}${element.id}`, random.pick([9, 20_000])), imgSize: { width: 9, height: 9 } }
      : { text: `${element.id} ${order}` };
  const row = (order: number) => ({
    order,
    data: variables.map(({ element, id }) => ({
      varID: id,
      id: crypto.randomUUID(),
      resourceId: crypto.randomUUID(),
      sourceData: contentOf(element, order),
    })),
    ...(random.chance() && { job: job() }),
  });
  return {
    varList: variables.map(({ element, id }) => ({ id, name: id, attr, type: isPhoto(element) ? 'BITMAP' : 'TEXT' })),
    importData: Object.fromEntries([0, 1, 2].map(order => [crypto.randomUUID(), row(order)])),
    formerLists: [
      ['Anna', 'Ben'].map((name, at) => ({ key: JSON.stringify([[first.id, name]]), ...(!at && { job: job() }) })),
    ],
  };
}

function makeProject(random: Random, kinds = KINDS) {
  let count = 0;
  const makeCanvas = (index: number) => {
    const id = `c${index}`;
    const displays = Object.values(kinds)
      .filter(() => random.chance(0.7))
      .map(make => {
        const own = `e${++count}`;
        return rectangle(own, { zOrder: 100 - count, ...make(own) });
      });
    const shown = displays.filter(({ type }) => type === 'RECT' || type === 'BITMAP');
    return {
      id,
      title: `Side ${index}`,
      layerData: {},
      groupData: {},
      displays,
      extendInfo: { version: '1', pages: random.below(99) },
      ...(random.chance(0.7) && shown.length && { batchData: makeTable(random, shown) }),
      ...(random.chance() && { later: { sheets: random.below(99) } }),
    };
  };
  const canvas = Array.from({ length: 1 + random.below(3) }, (_, index) => makeCanvas(index));
  const parametersOf = ({ type = '' }: ElementRecord) => {
    const processingType = type === 'BITMAP' ? 'BITMAP_ENGRAVING' : 'VECTOR_ENGRAVING';
    const customize = { power: 1 + random.below(99) };
    return {
      type,
      processingType,
      data: { [processingType]: { materialType: 'customize', parameter: { customize } } },
    };
  };
  const parameters = canvas.map(({ id, displays }) => {
    const all = displays.flatMap(one => (one.mask ? [one, one.mask as ElementRecord] : [one]));
    const own = new Map(all.map(one => [one.id, parametersOf(one)]));
    return [id, { mode: 'LASER_PLANE', data: { LASER_PLANE: { lightSourceMode: 'red' } }, displays: own }] as const;
  });
  const name = random.pick(['data', 'smbData']);
  const device = { id: 'Marlo', power: 20, materialList: [], materialTypeList: [], [name]: new Map(parameters) };
  return { canvasId: 'c0', canvas, extId: 'Marlo', version: '1.1.0', created: 5, later: { kept: true }, device };
}

// ---- what somebody would miss

const toPlain = (document: unknown) => JSON.parse(stringifyObject(document));
const valuesOf = (map: any) => new Map<string, any>(map?.value ?? []);

/** Who has got a piece. Earlier versions noted it with each row, and with the lists that others had replaced. */
async function piecesOf(batchData: any) {
  const toPiece = (job?: RowJob) => job && { id: job.id, isFinished: job.isFinished };
  const known = new Ledger();
  let rows: (RowJob | undefined)[] = Object.values(batchData.importData ?? {}).map(({ job }: any) => job);
  let all: (RowJob | undefined)[] = [...rows, ...(batchData.formerLists ?? []).flat().map(({ job }: any) => job)];
  if (batchData.ledger) {
    const { table, ledger } = await readBatchData(batchData);
    known.read(ledger);
    [rows, all] = [known.jobsOf(table!), known.pieces];
  }
  return { rows: rows.map(toPiece), all: sortBy(all.filter(Boolean).map(toPiece), 'id') };
}

async function essenceOf(given: unknown) {
  const { canvas, device, later, created, extId } = toPlain(given);
  const parameters = valuesOf(valuesOf(device.data).size ? device.data : device.smbData);
  const readCanvas = async ({ id, title, displays, extendInfo, batchData = {}, later: own }: any) => {
    const { mode, data, displays: records } = parameters.get(id) ?? {};
    const powers = [...valuesOf(records)].map(([element, { processingType, data: ways }]) => [
      element,
      ways[processingType].parameter.customize.power,
    ]);
    return {
      id,
      title,
      elements: displays.map(({ id, type, base64, dPath, extraChannels, depth, mask }: any) => {
        // What the program makes of a shape isn't told apart here.
        const path = type === 'PATH' ? dPath.length > 15_000 : undefined;
        return { id, type, base64, path, extraChannels, depth, mask: mask?.id };
      }),
      powers: Object.fromEntries(powers),
      light: data?.[mode]?.lightSourceMode,
      variables: batchData.varList,
      rows: Object.values(batchData.importData ?? {}).map(({ data: cells }: any) =>
        cells.map(({ varID, sourceData }: any) => [varID, sourceData]),
      ),
      pieces: await piecesOf(batchData),
      later: own,
      pages: extendInfo.pages,
    };
  };
  const canvases = await Promise.all(canvas.map(readCanvas));
  return toPlain({ canvases, later, created, machine: [extId, device.id, device.power] });
}

// ---- the roads that a project takes

/** A new page, which knows nothing of another one. */
async function begin(id: string, { hasMachine = true, ...tab } = {}): Promise<void> {
  const { projectID } = useProjectStore();
  for (const { id: canvas } of visibleCanvases()) BatchTemplateService.delBatchTemplateData(canvas);
  forgetProject(projectID);
  extraChannelsMap.clear();
  DataSourceManage.clear();
  await openEditor(id, false);
  addFeature(cloud);
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  online.signIn();
  if (hasMachine) {
    const machine = createMachine();
    DataSourceManage.init(machine, QCanvasManager, parametersOf => announceChange({ parametersOf }));
    const loads = { loadExt: async () => machine, updateCurrentInstanceId: async () => {} };
    neighbours.device = { ext: machine, dataSource: DataSourceManage.dataSource, ...loads } as never;
  }
  await useProjectStorage().handleCreateProject({ id, name: 'plan', ...tab });
}

async function open(id: string, project: object, hasMachine = true): Promise<void> {
  await begin(id, { hasMachine });
  files.clear();
  files.set(FILE, stringifyObject(project));
  const openedFile = { name: 'plan.kvx', path: FILE, file: FILE };
  await useProjectStore().projectRender({ type: 'local', projectId: id, openedFile });
}

const inCloud = (cloudProjectId: string) => readProjectFile(cloudProjectId, online.ann).then(text => JSON.parse(text));

const ROADS: Record<string, (project: object) => Promise<object>> = {
  async file() {
    expect(await useProjectStore().projectSave()).toBe(true);
    return JSON.parse(await new Blob([files.get(FILE) as BlobPart]).text());
  },
  async crash() {
    await useCloudStorageActionStore().flush({ everything: true });
    const rows = await useProjectStorage().handleGetProjectAllData();
    return (await CloudFileParser.assemble(rows!)).parseData;
  },
  async 'My Space'() {
    expect(await firstUploadProject('upload')).toBe(true);
    return inCloud(useCloudSyncQueueStore().cloudProjectId!);
  },
  async upload(project) {
    online.cloud.projects.clear();
    await uploadProjectFile(new File([stringifyObject(project)], 'plan.kvx'), online.ann);
    return inCloud([...online.cloud.projects.keys()][0]);
  },
};

it(
  'has all of a project in its file, after a crash, in My Space and when its file is uploaded there',
  async () => {
    await inRandomRounds({ seed: 1, rounds: 8 }, async (random, round) => {
      let project: object = makeProject(random);
      const expected = await essenceOf(project);
      for (const life of ['first', 'second']) {
        await open(`${life}${round}`, project, random.chance(0.8));
        const results: object[] = [];
        for (const [name, take] of Object.entries(ROADS)) {
          results.push(await take(project));
          expect(await essenceOf(results.at(-1)), `${life} ${name}`).toEqual(expected);
        }
        project = parseObject(stringifyObject(random.pick(results)));
      }
    });
  },
  limitOf(),
);

/** On another computer. */
async function openThere(cloudProjectId: string): Promise<void> {
  await begin('there', { type: 'cloud', payload: { cloudProjectId } } as object);
  const openedFile = { name: 'plan.kvx', path: '', cloudProjectId };
  await useProjectStore().projectRender({ type: 'cloud', projectId: 'there', openedFile });
}

/** With pictures everywhere, of which My Space has all. */
async function sendProject() {
  const project = makeProject(new Random(3), omit(KINDS, 'photoElsewhere'));
  expect(project.canvas.some(({ batchData }: any) => JSON.stringify(batchData)?.includes('"base64"'))).toBe(true);
  expect(JSON.stringify(project.canvas)).toContain('"extraChannels"');
  await open('here', project);
  expect(await firstUploadProject('upload')).toBe(true);
  return { project, cloudProjectId: useCloudSyncQueueStore().cloudProjectId! };
}

it.each([0, 4])(
  'has not changed for whoever only looks at it in My Space, also when %i pictures come late',
  async times => {
    const { cloudProjectId } = await sendProject();
    if (times) online.simulator.faults.add({ family: 'storage', name: 'failing', path: '.akvx', times });
    await openThere(cloudProjectId);
    // It is compared with what lies there once it has come to rest.
    for (let patience = 8; patience && (await hasUnsavedChanges()); patience--) await delay(1000);
    expect(await hasUnsavedChanges()).toBe(false);
  },
  30_000,
);

it('takes a table to My Space that was changed while pictures of the project still came', async () => {
  const { cloudProjectId } = await sendProject();
  const { faults } = online.simulator;
  faults.add({ family: 'storage', name: 'failing', path: '.akvx' });
  await openThere(cloudProjectId);
  faults.clear();
  faults.add({ family: 'storage', name: 'slow', path: '.akvx', delay: 1000 });
  window.dispatchEvent(new Event('pointerdown'));
  const [data] = [...BatchTemplateService.getDataMap.values()].filter(({ varList }) => varList.length);
  data.updateVar(data.varList[0].id, { name: 'GUEST OF HONOUR' });
  const isThere = async () => expect(JSON.stringify(await inCloud(cloudProjectId))).toContain('GUEST OF HONOUR');
  await vi.waitFor(isThere, { timeout: 20_000, interval: 1000 });
  faults.clear();
}, 30_000);

it('fetches what a file lacks that was saved while the storage refused everything', async () => {
  const { project, cloudProjectId } = await sendProject();
  const expected = await essenceOf(project);
  const { faults } = online.simulator;
  faults.add({ family: 'storage', name: 'failing' });
  await openThere(cloudProjectId);
  await vi.waitFor(() => expect(useMessageStore().list).toHaveProperty('inks_missing'));
  host.answer = event => (event === 'saveDialog' ? FILE : undefined);
  expect(await useProjectStore().projectSave()).toBe(true);
  const told = () => useMessageStore().list.pictures_missing;
  expect(Number(told().contentI18nArgs?.count)).toBeGreaterThan(3);
  faults.clear();

  await begin('later');
  const openedFile = { name: 'plan.kvx', path: FILE, file: FILE };
  await useProjectStore().projectRender({ type: 'local', projectId: 'later', openedFile });
  // What was lacking comes one by one, and is a change that the file wants.
  await vi.waitFor(() => expect(hasUnsavedChanges()).resolves.toBe(true));
  await vi.waitFor(
    async () => {
      useMessageStore().destroyAllMessage();
      expect(await essenceOf(await ROADS.file(project))).toEqual(expected);
    },
    { timeout: 20_000, interval: 500 },
  );
  expect(told()).toBeUndefined();
}, 30_000);
