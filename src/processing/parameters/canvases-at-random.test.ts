// @vitest-environment happy-dom
import { cloneDeep } from 'lodash-es';
import { expect, it, vi } from 'vitest';
import { effectScope, nextTick, toRaw, watch } from 'vue';
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { transformMaterialData } from '@/platform/transform-material-data';
import { QCanvasManager } from '@/project/canvases/registry';
import { HistoryEventEmitterType } from '@/project/history/names';
import { useMaterialOperation } from '@/project/history/material-operation';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { walkHistory } from '@/project/testing/walk-history';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { inRandomRounds, limitOf, type Random } from '../../../tests/helpers/random';
import { connectMachine } from '../testing/connect-machine';
import { useDataSource } from './use-data-source';

const TYPES = [PROCESSING_TYPE.VECTOR_CUTTING, PROCESSING_TYPE.VECTOR_ENGRAVING, PROCESSING_TYPE.FILL_VECTOR_ENGRAVING];
const MODES = [PROCESSING_MODE.LASER_PLANE, PROCESSING_MODE.LASER_CYLINDER];
const SCHEME = { type: '7b1f4f5e-3a0b-4d3c-9f53-0f6f1c1f8a11', data: { power: 7, speed: 70, repeat: 7 } };

const materialOf = (id: number, strength: number) => ({
  id,
  channel: '/qarro/',
  thickness: 3,
  name: { en: `M${id}` },
  images: ['a.png'],
  machineParas: TYPES.map((type, index) => ({
    deviceMode: { code: 'Marlo' },
    processingMode: { code: 'LASER_PLANE' },
    processingType: { code: type },
    laserPower: { code: '20' },
    planType: { code: 'official' },
    power: strength - 10 * index,
    speed: 8 + index,
    repeat: 1,
  })),
});

/** A project with its forms, a machine and two materials that recommend something. */
async function openProject() {
  const editor = await openEditor();
  const { machine, source } = connectMachine();
  const recommended = transformMaterialData({
    identifier: 'Marlo',
    power: [10, 20],
    deviceMode: 'LASER_PLANE',
    materialList: [materialOf(7, 90), materialOf(8, 60)] as never,
    defaultElementValues: machine.elementDataValues,
  });
  const materials = [{ id: 0 }, ...recommended] as { id: number }[];
  const handToCanvas = (id: unknown, options: object) => {
    const material = materials.find(one => one.id === id) ?? materials[0]!;
    source.setDeviceFormValues('material', { ...cloneDeep(material), ...options }, true);
  };
  const setMaterialData = (id: unknown) => handToCanvas(id, {});
  Object.assign(neighbours, {
    materials: {
      materialList: materials,
      localMaterial: materials,
      setMaterialData,
      refreshMaterial: (id: unknown) => handToCanvas(id, { justUpdateProcessingData: true }),
    },
  });
  const scope = effectScope();
  const forms = scope.run(() => {
    const own = useDataSource();
    const follow = () => {
      own.updateCanvasId(editor.currentId);
      own.updateSelectedElements(editor.selected.data.map(({ id, type, isFill }) => ({ id, type, isFill })) as never);
    };
    watch([() => editor.currentId, () => editor.selected], follow, { immediate: true });
    return own;
  })!;
  source.on('updateFormData', forms.updateFormData);
  useOperationStore().subscribeEvent(HistoryEventEmitterType.UNDO, forms.updateFormData);
  return { editor, source, forms, materials, setMaterialData, close: () => scope.stop() };
}

type Project = Awaited<ReturnType<typeof openProject>>;

/** What a user does with elements, canvases and their processing. */
async function makeStep({ editor, source, forms, materials, setMaterialData }: Project, random: Random, id: string) {
  const canvas = editor.canvas!;
  const ids = canvas.getInteractiveElements().map(one => one.id);
  const canvases = editor.canvasList.filter(({ hidden }) => !hidden);
  const copy = () => {
    const data = canvas.exportSelectedJSON({ texture: true });
    if (data?.length) QCanvasManager.clipboardData = { canvasId: editor.currentId, data };
  };
  const remove = () => ids.length > 2 && editor.editorDeleteSelected();
  const steps: Record<string, () => unknown> = {
    draw: () => canvas.importDisplayJSON([rectangle(id)], { createNewID: false }),
    select: () => ids.length && canvas.selectSpecDisplays(random.chance() ? ids : [random.pick(ids)]),
    addCanvas: () => canvases.length < 4 && editor.editorAddCanvas(),
    showCanvas: async () => {
      editor.actionChangeCanvas(random.pick(canvases).id);
      // As its page does.
      await nextTick();
      editor.editorOnSelected(editor.canvas!.currentState as never);
    },
    copy,
    cut: () => {
      copy();
      return remove();
    },
    paste: () => {
      const { data } = QCanvasManager.clipboardData;
      if (data.length) canvas.importCopyPasteData(cloneDeep(data), {});
    },
    remove,
    mode: () => forms.deviceDataHandler('mode', { value: random.pick(MODES) }),
    material: () => {
      const next = random.pick(materials).id;
      useMaterialOperation().recordHistory({ id: forms.deviceValues.material ?? 0 }, { id: next });
      setMaterialData(next);
    },
  };
  const ofSelection: Record<string, () => unknown> = {
    type: () => {
      const offered = source.getProcessingTypes({ mode: forms.deviceValues.mode, imageType: 'VECTOR' });
      forms.elementDataHandler('processingType', random.pick(offered).value);
    },
    value: () => forms.elementDataHandler(random.pick(['power', 'speed', 'repeat']), 1 + random.below(20)),
    scheme: () => forms.elementDataHandler('materialType', SCHEME),
    ignore: () => forms.elementDataHandler('processIgnore', random.chance()),
  };
  const possible = source.elements.length > 0 ? { ...steps, ...ofSelection } : steps;
  await random.pick(Object.values(possible))();
}

/** The page follows a step within a few turns. */
const settle = () => new Promise(done => setTimeout(done));

it(
  'gives each element its own parameters back on every canvas, whatever was copied, chosen and undone meanwhile',
  () =>
    inRandomRounds({ seed: 10, rounds: 4 }, async random => {
      const project = await openProject();
      const { editor, source, forms } = project;
      const history = useOperationStore();
      const record = () =>
        cloneDeep(
          editor.canvasList
            .filter(({ hidden }) => !hidden)
            .map(({ id }) => {
              const ids = QCanvasManager.getCanvas(id)!
                .getInteractiveElements()
                .map(one => one.id);
              const { mode, data, displays } = source.data[id] ?? {};
              return { id, mode, data, displays: Object.fromEntries(ids.sort().map(one => [one, displays?.[one]])) };
            }),
        );
      /** What the forms show is what will burn. */
      const showsAll = () => {
        expect(toRaw(forms.elementValues)).toEqual(source.getProcessDataValues());
        expect(toRaw(forms.deviceValues)).toEqual(source.getDeviceFormValues());
      };
      const step = () => history.operationStack[history.stackPointer - 1]?.id ?? 'start';

      editor.canvas!.importDisplayJSON([rectangle('a'), rectangle('b')], { createNewID: false });
      await settle();
      history.clearOperationHistory();
      editor.canvas!.updateInitLog();
      /** What was there when each step had been made. */
      const seen = new Map([[step(), record()]]);
      vi.useFakeTimers({ toFake: ['Date'] });
      for (let count = 0; count < 100; count++) {
        vi.advanceTimersByTime(1000);
        if (random.chance(0.1)) await (random.chance() ? history.undo() : history.redo());
        else await makeStep(project, random, `r${count}`);
        await settle();
        seen.set(step(), record());
        showsAll();
      }
      vi.useRealTimers();

      const compare = async () => {
        await settle();
        expect(record()).toEqual(seen.get(step()) ?? record());
        showsAll();
      };
      await walkHistory(compare);
      project.close();
    }),
  limitOf(),
);

it('pastes with the settings of the original, which is still selected on its canvas', async () => {
  const { editor, source, forms, close } = await openProject();
  const first = editor.currentId;
  const { id: second } = await editor.editorAddCanvas();
  const show = async (id: string) => {
    editor.actionChangeCanvas(id);
    await nextTick();
  };
  await show(first);
  editor.canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  editor.canvas!.selectSpecDisplays(['a']);
  await nextTick();
  forms.elementDataHandler('processingType', PROCESSING_TYPE.VECTOR_CUTTING);
  forms.elementDataHandler('power', 77);
  const data = editor.canvas!.exportSelectedJSON({ texture: true })!;
  QCanvasManager.clipboardData = { canvasId: first, data };
  await show(second);
  editor.canvas!.importCopyPasteData(cloneDeep(data), {});
  await vi.waitFor(() => expect(source.getProcessDataValues()).toMatchObject({ power: 77 }));
  expect(source.getCurrentElementsProcessing()).toEqual([PROCESSING_TYPE.VECTOR_CUTTING]);
  close();
});
