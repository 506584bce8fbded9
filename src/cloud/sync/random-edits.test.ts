// @vitest-environment happy-dom
import { files } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startOnline } from '@/cloud/testing/online';
import type { ElementRecord } from '@/canvas/model/record';
import { BatchTemplateService, typeOfElement } from '@/library/batch/batch-template-service';
import { createCell, hasFile, withContent, type BatchRow } from '@/library/batch/data/table';
import { delay } from '@/platform/async';
import { QCanvasManager } from '@/project/canvases/registry';
import { buildDocument, visibleCanvases } from '@/project/document/live-document';
import { addFeature } from '@/project/feature';
import { useOperationStore } from '@/project/history/operation-store';
import { handleUpdateCanvasProcessParamsThrottle } from '@/project/project-mirror';
import { useProjectStore } from '@/project/stores/project-store';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { CloudFileParser, type ProjectRecords } from '@/recovery/copy-records';
import { projectSource, type Account } from '@/recovery/project-source';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { cloud } from '../feature';
import { uploadProjectFile } from '../project-file';
import { firstUploadProject } from './first-upload';
import { remember } from './sync-memory';
import { inRandomRounds, type Random } from '../../../tests/helpers/random';
import type { StoredProject } from '../../../simulator/services/cloud-projects';
import { CloudSyncService } from './cloud-sync-service';
import { processQueue } from './synchronise';

let online: Awaited<ReturnType<typeof startOnline>>;
beforeAll(async () => {
  online = await startOnline();
});
afterAll(() => online.stop());

const STEPS = 160;

/** Parameters of a machine, as the project reads them. */
const parameters = new Map<string, { mode: string; data: { speed: number } }>();
const device = {
  ext: { id: 'F1', deviceInfo: { power: 10 }, config: {} },
  dataSource: {
    get projectData() {
      return new Map([...parameters].map(([id, one]) => [id, { ...structuredClone(one), displays: new Map() }]));
    },
    whatIsLeft: () => undefined,
  },
};

const stored = () => [...online.cloud.projects.values()];
const PROJECT = 'random';
const copies = () => stored().filter(({ project }) => project.id === PROJECT);

/** What another computer would find there right now: whole, and nothing of it with another user. */
function checkWhole(): void {
  for (const { project, canvasList, owner } of stored()) {
    const ids = canvasList.map(({ id }) => id);
    for (const { id } of project.canvasList as { id: string }[]) expect(ids).toContain(id);
    const text = JSON.stringify([project, canvasList]);
    expect(text).not.toContain(`"${PROJECT}/`);
    expect(project.userId).toBe(owner);
    for (const [, url] of text.matchAll(/"(?:base64|dPath|coverImage)":"(http[^"]*)"/g)) {
      expect(online.storage.holds(url)).toBe(true);
      expect(url).toContain(`/${owner}/`);
    }
  }
}

/** Two people at one computer. A sign-out that the service hears of ends the login. */
class People {
  readonly all = [online.ann, online.ben].map(({ uid }) => ({ uid, email: online.emailOf(uid) }));
  #current = this.#signIn(0);

  get uid(): string {
    return this.#current.uid;
  }

  #signIn(place: number): Account {
    const { uid, email } = this.all[place];
    const account = { uid, token: online.accounts.login(email, 'secret').token };
    online.signIn(account);
    return account;
  }

  async change({ to, isHeard }: { to: number; isHeard: boolean }): Promise<void> {
    const { token } = this.#current;
    if (isHeard) online.simulator.expiredTokens.add(token);
    online.signIn({ uid: '', token: '' });
    await delay(1);
    this.#current = this.#signIn(to);
  }

  back(uid: string): void {
    this.#current = this.#signIn(this.all.findIndex(one => one.uid === uid));
  }
}

/** Names in My Space, each given once: none comes back after another one. */
class Names {
  readonly #seen: string[] = [];
  #count = 0;
  next = () => `N${++this.#count}`;

  note(name: string): void {
    if (name === this.#seen.at(-1)) return;
    expect(this.#seen).not.toContain(name);
    this.#seen.push(name);
  }
}

interface Upload {
  file: File;
  account: Account;
  isThere?: boolean;
}

/** Files that go to My Space as projects, each with who wanted it there. */
class Uploads {
  readonly #files: Upload[] = [];

  async begin(picture: string): Promise<void> {
    const displays = [rectangle('a'), rectangle('p', { type: 'BITMAP', base64: picture })];
    const text = JSON.stringify({ canvas: [{ id: 'c', title: 'C', displays }], canvasId: 'c' });
    const file = new File([text], `Plan${this.#files.length}.kvx`);
    this.#files.push({ file, account: projectSource().account });
    await this.#send(this.#files.at(-1)!);
  }

  async #send(upload: Upload): Promise<void> {
    upload.isThere = await uploadProjectFile(upload.file, upload.account).then(
      () => true,
      () => false,
    );
  }

  /** As who is told of a failure does: tries again, once they are signed in anew. */
  async end(people: People): Promise<void> {
    for (const upload of this.#files) {
      if (upload.isThere) continue;
      people.back(upload.account.uid);
      upload.account = projectSource().account;
      await this.#send(upload);
      expect(upload.isThere).toBe(true);
    }
    const found = stored().filter(({ project }) => project.id !== PROJECT);
    const describe = (name: string, uid: string) => `${name} of ${uid}`;
    expect(found.map(({ project, owner }) => describe(`${project.name}.kvx`, owner)).sort()).toEqual(
      this.#files.map(({ file, account }) => describe(file.name, account.uid)).sort(),
    );
  }
}

const plain = (value: unknown): any => JSON.parse(JSON.stringify(value));
/** Nobody groups anything here: entries of single elements come and go with the tree of the drawing. */
const withoutOrder = ({ displays, groupData: _, batchData: __, ...canvas }: any) => ({
  ...canvas,
  displays: [...displays].sort((one: ElementRecord, other: ElementRecord) => (one.id! < other.id! ? -1 : 1)),
});

it(
  'leads random edits of two people over a failing service to the same project there as here',
  async () => {
    await inRandomRounds({ seed: 18, rounds: 3 }, sendRandomEdits);
  },
  120_000 * Number(process.env.ROUNDS ?? 1),
);

/** As another computer does that makes pieces of the same series. Gives the canvas, if one has a table. */
function notePiece(there: StoredProject, id: string, random: Random): string | undefined {
  const canvases = there.canvasList.filter(({ extendInfo }: any) => extendInfo?.batchData?.importData);
  const canvas = random.pick(canvases) as any;
  if (!canvas) return undefined;
  const { batchData } = canvas.extendInfo;
  const contentOf = ({ isOwn, sourceData, resourceId }: any) => (isOwn ? '' : (sourceData?.text ?? resourceId));
  const list = Object.values<any>(batchData.importData).map(({ data }) =>
    Object.fromEntries(data.map((cell: any) => [cell.varID, contentOf(cell)])),
  );
  if (!batchData.ledger.series.length) batchData.ledger = { series: [{ list, pieces: [] }], meanings: {} };
  const [series] = batchData.ledger.series;
  series.pieces = [{ id, isFinished: random.chance(), made: random.pick(list), by: 'there' }, ...series.pieces];
  there.cloudSyncTime++;
  return canvas.id as string;
}

const linked = () => online.cloud.projects.get(useCloudSyncQueueStore().cloudProjectId ?? '');
const canvas = () => QCanvasManager.canvas!;
const draw = (record: ElementRecord) => canvas().importDisplayJSON([record], { createNewID: false });

async function openPage() {
  online.simulator.faults.clear();
  online.cloud.projects.clear();
  parameters.clear();
  const editor = await openEditor(PROJECT, false);
  addFeature({ services: { device: device as never } });
  addFeature({ services: { batchTemplate: BatchTemplateService } });
  for (const canvasId of BatchTemplateService.getDataMap.keys()) BatchTemplateService.delBatchTemplateData(canvasId);
  addFeature(cloud);
  return editor;
}

/** Without anything in it, here and there. */
async function createProject(editor: Scene['editor'], name: string): Promise<void> {
  await useProjectStorage().handleDeleteProjectAllData(PROJECT);
  await useProjectStorage().handleCreateProject({ id: PROJECT, name });
  await remember({ cloud: {}, own: {}, attempts: [], names: [], creators: [] });
  await editor.initEditor();
}

interface Scene {
  editor: Awaited<ReturnType<typeof openPage>>;
  people: People;
  names: Names;
  uploads: Uploads;
  /** Pieces that another computer has made: their canvases by job. */
  madeThere: Map<string, string>;
}

/** What may happen to the project, each with what chance decides. */
function editsOf({ editor, people, names, uploads, madeThere }: Scene, random: Random): Record<string, () => unknown> {
  const someElement = () => random.pick(canvas().getInteractiveElements());
  const picture = () => `data:image/png;base64,${btoa(String(random.below(1e9)).padEnd(12, '.').repeat(1500))}`;
  let count = 0;
  const newId = () => `e${++count}`;

  return {
    draw: () => draw(rectangle(newId(), { x: random.below(300) })),
    drawPath: () =>
      draw(rectangle(newId(), { type: 'PATH', dPath: `M0 0${'L5 5L9 0'.repeat(2000 + random.below(9))}` })),
    addPicture: () => draw(rectangle(newId(), { type: 'BITMAP', base64: picture() })),
    replacePicture() {
      const element = canvas()
        .getInteractiveElements()
        .find(({ type }) => type === 'BITMAP');
      if (!element) return;
      const { id } = element;
      canvas().removeElements([id]);
      draw(rectangle(id, { type: 'BITMAP', base64: picture() }));
    },
    move() {
      const element = someElement();
      if (element) canvas().updateSelectedAttributes({ x: random.below(300) }, [element.id]);
    },
    remove() {
      const element = someElement();
      if (element) canvas().removeElements([element.id]);
    },
    makeTable() {
      const data = BatchTemplateService.batchTemplateData!;
      const element = someElement();
      if (!element) return;
      const { id, type } = element;
      data.addVar({ id, name: id, type: typeOfElement({ type }), attr: { fitType: 'fit', align: 'center' } });
      data.syncVarListWithCanvas(true);
    },
    fillTable() {
      const data = BatchTemplateService.batchTemplateData!;
      if (!data.varList.length) return;
      const fill = (): BatchRow['data'] =>
        data.varList.map(variable => {
          const cell = createCell(variable);
          if (!hasFile(variable.type)) return { ...cell, value: `T${random.below(99)}` };
          const isPhoto = variable.type === 'BITMAP';
          const text = isPhoto ? String(random.below(99)).padEnd(12_000, '.') : `<svg>${random.below(99)}</svg>`;
          return withContent(cell, new Blob([text], { type: isPhoto ? 'image/png' : 'image/svg+xml' }));
        });
      data.recordTable(new Map([0, 1].map(order => [crypto.randomUUID(), { order, data: fill() }])));
    },
    makePiece() {
      const row = random.pick(BatchTemplateService.getCompleteRows());
      if (row) BatchTemplateService.noteRowJob(row.templateId, { id: newId(), isFinished: random.chance() });
    },
    makePieceThere() {
      const there = linked();
      const id = newId();
      const canvasId = there && notePiece(there, id, random);
      if (canvasId) madeThere.set(id, canvasId);
    },
    undoTable: () => BatchTemplateService.undoTable(),
    undo: () => useOperationStore().undo(),
    redo: () => useOperationStore().redo(),
    addCanvas: () => visibleCanvases().length < 5 && editor.editorAddCanvas(),
    removeCanvas: () =>
      visibleCanvases().length > 1 && editor.editorRemoveCanvas({ id: random.pick(visibleCanvases()).id }),
    showCanvas: () => editor.actionChangeCanvas(random.pick(visibleCanvases()).id),
    nameCanvas: () =>
      editor.editorRenameCanvas({ id: random.pick(visibleCanvases()).id, name: `C${random.below(99)}` }),
    sortCanvases: () => editor.sortCanvas({ curIndex: 0, updateIndex: random.below(editor.canvasList.length) }),
    nameProject: () => useProjectStore().projectUpdateName(names.next()),
    nameProjectThere() {
      const there = linked();
      if (there) names.note((there.project.name = names.next()));
    },
    setSpeed() {
      parameters.set(editor.currentId, { mode: 'LASER_PLANE', data: { speed: random.below(500) } });
      handleUpdateCanvasProcessParamsThrottle();
    },
    otherPerson: () => changePerson(people, random),
    uploadFile: () => random.chance(0.3) && uploads.begin(picture()),
  };
}

const changePerson = (people: People, random: Random) =>
  people.change({ to: random.below(2), isHeard: random.chance() });

function failNowAndThen(): void {
  const { faults } = online.simulator;
  for (const family of ['cloud', 'storage']) {
    faults.add({ family, name: 'lost', every: 11 });
    faults.add({ family, name: 'failing', every: 10 });
  }
  faults.add({ family: 'cloud', name: 'expired', every: 37 });
  faults.add({ family: 'cloud', name: 'slow', every: 13, delay: 20 });
}

/** Whoever has the project sends it; until then anybody may save it. */
async function send({ people, names }: Scene, random: Random): Promise<void> {
  const { cloudProjectId } = useCloudSyncQueueStore();
  const sending = cloudProjectId ? processQueue() : firstUploadProject('upload');
  if (random.chance(0.2)) {
    await delay(random.below(40));
    await changePerson(people, random);
  }
  await sending;
  const there = linked();
  if (there) names.note(there.project.name as string);
  for (const { uid } of people.all) expect(copies().filter(({ owner }) => owner === uid).length).toBeLessThan(2);
  checkWhole();
}

/** All that is still to be sent, by who has the project, over a service that answers. */
async function sendRest(people: People): Promise<void> {
  online.simulator.faults.clear();
  const { cloudUserId } = useCloudSyncQueueStore();
  people.back(cloudUserId ?? people.uid);
  if (!cloudUserId) expect(await firstUploadProject('upload')).toBe(true);
  // With its next change the project hears of a new name there.
  draw(rectangle('last'));
  // Parameters are recorded once a second.
  await delay(1200);
  while (useCloudSyncQueueStore().syncQueue.length) {
    expect(await processQueue()).toBe('done');
    // A step that began by itself has to have its turn.
    await delay(20);
  }
}

async function checkSameThere({ people, names, madeThere }: Scene): Promise<void> {
  expect(copies().filter(({ owner }) => owner === people.uid)).toEqual([linked()]);
  const { cloudProjectId } = useCloudSyncQueueStore();
  const { data } = await new CloudSyncService(projectSource().account).getProjectDetail(cloudProjectId!);
  names.note(data!.project.name as string);
  expect(data!.project.name).toBe(useProjectStore().projectName);

  const there = await CloudFileParser.assemble(data as ProjectRecords, { stableLocal: false, isWhole: true });
  const { canvas: canvases, device: machine } = plain(buildDocument(visibleCanvases()));
  expect(there.parseData.canvas.map(withoutOrder)).toEqual(canvases.map(withoutOrder));
  const tables = canvases.map(({ id }: any) => BatchTemplateService.getSaveData({ canvasId: id }));
  expect(plain(there.parseData.canvas.map(({ batchData }: any) => batchData))).toEqual(
    plain(await Promise.all(tables)),
  );

  const isHere = (id: string) => canvases.some((one: any) => one.id === id);
  for (const [id, canvasId] of madeThere) {
    const ledger = BatchTemplateService.getDataMap.get(canvasId)?.ledger;
    if (isHere(canvasId)) expect(ledger?.pieces.map(piece => piece.id)).toContain(id);
  }
  const speedsOf = (all: Iterable<[string, any]>) => [...all].map(([id, one]) => [id, one.data.speed]).sort();
  const speedsHere = speedsOf([...parameters].filter(([id]) => isHere(id)));
  expect(speedsOf(there.parseData.device.data.value)).toEqual(speedsHere);
  expect(machine).toBeDefined();
  expect(files.size).toBeGreaterThan(0);
}

async function sendRandomEdits(random: Random): Promise<void> {
  const editor = await openPage();
  const names = new Names();
  const people = new People();
  await createProject(editor, names.next());
  const scene: Scene = { editor, people, names, uploads: new Uploads(), madeThere: new Map() };
  const edits = editsOf(scene, random);
  const choices = [...Object.keys(edits), 'draw', 'move', 'move', 'undo'];

  failNowAndThen();
  for (let step = 0; step < STEPS; step++) {
    await edits[random.pick(choices)]();
    if (random.below(3) === 0) await send(scene, random);
  }
  await sendRest(people);
  checkWhole();
  await checkSameThere(scene);
  await scene.uploads.end(people);
}
