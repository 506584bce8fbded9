// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { cloneDeep } from 'lodash-es';
import { expect, it, vi } from 'vitest';
import { nextTick, toRaw } from 'vue';
import { builtInMaterials } from '@/library/materials/built-in-materials';
import { parseObject, stringifyObject } from '@/platform/files/map-json';
import { transformMaterialData } from '@/platform/transform-material-data';
import { imageTypeOf } from '@/processing/parameters/records';
import { QCanvasManager } from '@/project/canvases/registry';
import { buildDocument, visibleCanvases } from '@/project/document/live-document';
import { useOperationStore } from '@/project/history/operation-store';
import { takeSettings } from '@/project/open/load-machine';
import { rectangle } from '@/project/testing/open-editor';
import { walkHistory } from '@/project/testing/walk-history';
import { valuesInForce } from '@/protocol/element-parameters';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { inRandomRounds, limitOf, type Random } from '../../tests/helpers/random';
import { MACHINES, openProjectWithMachines, settle } from './testing/project-with-machines';

type Project = Awaited<ReturnType<typeof openProjectWithMachines>>;
type Steps = Record<string, () => unknown>;

const PICTURE = { type: 'BITMAP', base64: 'data:,', originWidth: 50, originHeight: 50 };
const SCHEME = { type: '7b1f4f5e-3a0b-4d3c-9f53-0f6f1c1f8a11', data: { power: 7, speed: 70, repeat: 7 } };

/** All elements of all canvases that have settings. */
const elementsOf = ({ editor, source }: Project) =>
  visibleCanvases().flatMap(({ id: canvasId }) => {
    const { mode, data, displays } = source.data[canvasId] ?? { mode: '', data: {}, displays: {} };
    const looks = new Map(
      QCanvasManager.getCanvas(canvasId)!
        .getMultiDisplayConfig('all')
        .map(({ id, config }) => [id, config]),
    );
    return [...looks].flatMap(([id, look]) => {
      const record = displays[id];
      if (!record) return [];
      const offered = source.getProcessingTypes({ mode, imageType: imageTypeOf(record.type) });
      const name = `${id} on ${canvasId === editor.currentId ? 'the shown' : 'another'} canvas, ${mode}`;
      return { id, name, mode, material: data.material as unknown, record, look, offered };
    });
  });

const burning = (project: Project) =>
  elementsOf(project).map(({ id, mode, record }) => {
    const { processingType, processIgnore } = record;
    return { id, mode, processingType, processIgnore, ...valuesInForce(record) };
  });

/** What the forms and the drawing show is what will burn, and what is said to be recommended is so. */
function compareWithScreen(project: Project): void {
  const { forms, source, connector, materials } = project;
  expect(toRaw(forms.elementValues)).toEqual(source.getProcessDataValues());
  expect(toRaw(forms.deviceValues)).toEqual(source.getDeviceFormValues());
  for (const { name, mode, material, record, look, offered } of elementsOf(project)) {
    const { processingType, data } = record;
    const type = offered.find(({ value }) => value === processingType);
    if (offered.length) expect(type, `${name}: ${processingType}`).toBeDefined();
    if (type?.color && imageTypeOf(record.type) === 'VECTOR')
      expect(look, name).toMatchObject({ isFill: type.isFill, lineColor: Number(type.color.replace('#', '0x')) });

    const { materialType, planType } = data[processingType] ?? {};
    if (!type || materialType !== 'official' || connector.isTjDevice) continue;
    const materialList = builtInMaterials.filter(({ id }) => id === material);
    const [known] = transformMaterialData({ ...materials.transformParams, deviceMode: mode, materialList });
    const rows = known?.processingData?.[processingType] as { planType: string; power: number; repeat: number }[];
    const { power, repeat } = rows.find(row => row.planType === planType)!;
    expect(valuesInForce(record), name).toMatchObject({ power, repeat });
  }
}

async function saveAndOpen({ source, connector }: Project): Promise<void> {
  const { device, canvas } = parseObject(stringifyObject(buildDocument(visibleCanvases())));
  source.data = {};
  await takeSettings(connector.ext!, { device, canvas, type: 'local' });
  source.emit('updateFormData');
  useOperationStore().clearOperationHistory();
  for (const one of QCanvasManager.canvasList.values()) one.updateInitLog();
}

/** What a user does with elements, canvases, materials and machines. */
function stepsOf({ editor, forms, materials, connector, source }: Project, random: Random, id: string): Steps {
  const canvas = editor.canvas!;
  const ids = canvas.getInteractiveElements().map(one => one.id);
  const canvases = visibleCanvases();
  const steps: Steps = {
    draw: () =>
      canvas.importDisplayJSON([rectangle(id, random.pick([{}, {}, { isFill: true }, PICTURE]))], {
        createNewID: false,
      }),
    select: () => ids.length && canvas.selectSpecDisplays(random.chance() ? ids : [random.pick(ids)]),
    remove: () => ids.length > 2 && editor.editorDeleteSelected(),
    copy() {
      const data = canvas.exportSelectedJSON({ texture: true });
      if (data?.length) QCanvasManager.clipboardData = { canvasId: editor.currentId, data };
    },
    paste() {
      const { data } = QCanvasManager.clipboardData;
      if (data.length) canvas.importCopyPasteData(cloneDeep(data), {});
    },
    addCanvas: () => canvases.length < 3 && editor.editorAddCanvas(),
    async showCanvas() {
      editor.actionChangeCanvas(random.pick(canvases).id);
      await nextTick();
      editor.editorOnSelected(editor.canvas!.currentState);
    },
    mode: () => forms.deviceDataHandler('mode', { value: random.pick(connector.ext!.processingModes).value }),
    material: () => materials.updateMaterial(random.pick(materials.materialList).id),
  };
  const kinds = new Set(source.elements.map(({ type }) => imageTypeOf(type)));
  const [imageType] = kinds;
  const offered = kinds.size === 1 ? source.getProcessingTypes({ mode: forms.deviceValues.mode, imageType }) : [];
  if (!offered.length || connector.isTjDevice) return steps;
  return {
    ...steps,
    type: () => forms.elementDataHandler('processingType', random.pick(offered).value),
    value: () => forms.elementDataHandler(random.pick(['power', 'speed', 'repeat']), 1 + random.below(20)),
    scheme: () => forms.elementDataHandler('materialType', SCHEME),
    ignore: () => forms.elementDataHandler('processIgnore', random.chance()),
  };
}

const START = 'start';

/** What burns after each step of the history. */
class Burnt {
  readonly #after = new Map<string, unknown>();
  readonly #history = useOperationStore();

  constructor(private readonly project: Project) {
    this.note();
  }

  #step(back = 1): string {
    const { operationStack, stackPointer } = this.#history;
    return operationStack[stackPointer - back]?.id ?? START;
  }

  note(): void {
    this.#after.set(this.#step(), burning(this.project));
  }

  /** As it was when the history stood there before. */
  compare(): void {
    const step = this.#step();
    if (this.#after.has(step)) expect(burning(this.project)).toEqual(this.#after.get(step));
  }

  /** Its own steps go with a canvas, but all that was on it comes back. */
  async removeCanvas(random: Random): Promise<void> {
    const canvases = visibleCanvases();
    if (canvases.length < 2) return;
    const { editor } = this.project;
    const before = burning(this.project);
    await editor.editorRemoveCanvas({ id: random.pick(canvases).id });
    editor.editorOnSelected(editor.canvas!.currentState);
    this.#after.clear();
    this.#after.set(this.#step(2), before);
  }
}

/** What happens now and then. */
function rareSteps(project: Project, burnt: Burnt, random: Random, hasMachines: boolean): Steps {
  const history = useOperationStore();
  const steps: Steps = {
    undo: () => history.undo(),
    redo: () => history.redo(),
    removeCanvas: () => burnt.removeCanvas(random),
  };
  if (!hasMachines) return steps;
  return {
    ...steps,
    machine: () => project.changeMachine(random.pick(MACHINES)),
    async saveAndOpen() {
      const before = burning(project);
      await saveAndOpen(project);
      expect(burning(project)).toEqual(before);
    },
  };
}

it(
  'shows what will burn, whatever is changed, undone, saved and opened, and on which machine',
  () =>
    inRandomRounds({ seed: 1, rounds: 6 }, async random => {
      const project = await openProjectWithMachines();
      const hasMachines = random.chance();
      const burnt = new Burnt(project);
      const rare = rareSteps(project, burnt, random, hasMachines);
      const done: string[] = [];
      const check = () => {
        try {
          compareWithScreen(project);
        } catch (error) {
          throw new Error(`${done.slice(-12).join(', ')}: ${String(error)}`, { cause: error });
        }
      };

      vi.useFakeTimers({ toFake: ['Date'] });
      for (let count = 0; count < 60; count++) {
        vi.advanceTimersByTime(1000);
        const usual = stepsOf(project, random, `r${count}`);
        const steps = random.chance(0.2) ? rare : usual;
        const name = random.pick(Object.keys(steps));
        done.push(name);
        await steps[name]();
        await settle();
        burnt.note();
        check();
      }
      vi.useRealTimers();

      await walkHistory(async () => {
        await settle();
        check();
        // Steps go with the machine that they were made for.
        if (!hasMachines) burnt.compare();
      });
      project.close();
    }),
  limitOf(),
);

it('cuts parts out as before when they are made of something else', async () => {
  const project = await openProjectWithMachines();
  const { editor, forms, materials } = project;
  editor.canvas!.importDisplayJSON([rectangle('part')], { createNewID: false });
  editor.canvas!.selectSpecDisplays(['part']);
  await settle();
  const holding = { enableKerf: true, kerfDistance: 0.2, enableBreakPoint: true, breakPointCount: 7 };
  forms.elementDataHandler('processingType', PROCESSING_TYPE.VECTOR_CUTTING);
  for (const [name, value] of Object.entries(holding)) forms.elementDataHandler(name, value);
  const speeds = new Set<unknown>();
  const check = async () => {
    await settle();
    for (const values of burning(project)) expect(values).toMatchObject(holding);
    speeds.add(valuesInForce(elementsOf(project)[0].record).speed);
  };
  for (const { id } of materials.materialList.slice(0, 8)) {
    materials.updateMaterial(id);
    await check();
    await saveAndOpen(project);
    await check();
  }
  const data = editor.canvas!.exportSelectedJSON({ texture: true })!;
  QCanvasManager.clipboardData = { canvasId: editor.currentId, data };
  editor.editorAddCanvas();
  await settle();
  materials.updateMaterial(materials.materialList[2].id);
  await settle();
  editor.canvas!.importCopyPasteData(cloneDeep(data), {});
  await check();
  expect(burning(project)).toHaveLength(2);
  expect(speeds.size).toBeGreaterThan(1);
  project.close();
});
