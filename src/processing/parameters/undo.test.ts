// @vitest-environment happy-dom
import { cloneDeep } from 'lodash-es';
import { expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { setLastDisplayData } from '@/devices/connector/rebuild-parameters';
import { useDeviceOperation, useMaterialOperation } from '@/project/history/material-operation';
import { useOperationStore } from '@/project/history/operation-store';
import { QCanvasManager } from '@/project/canvases/registry';
import { neighbours } from '@/project/neighbours';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { connectMachine } from '../testing/connect-machine';
import { createMachine } from '../testing/scripted-machine';
import { DataSourceManage } from './data-source-manage';
import { useDataSource } from './use-data-source';
import { inRandomRounds } from '../../../tests/helpers/random';

const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;
const SCHEME = '7b1f4f5e-3a0b-4d3c-9f53-0f6f1c1f8a11';

async function openProject() {
  const editor = await openEditor();
  return { editor, ...connectMachine() };
}

it(
  'gives equal records and looks when 500 changes of elements and their processing were undone and made again',
  () =>
    inRandomRounds({ seed: 11, rounds: 1 }, async random => {
      const { editor, source } = await openProject();
      const canvas = editor.canvas!;
      canvas.importDisplayJSON([rectangle('a'), rectangle('b'), rectangle('c')], { createNewID: false });
      source.canvasId = editor.currentId;
      const { deviceValues, deviceDataHandler, elementDataHandler, updateSelectedElements, updateFormData } =
        useDataSource();
      source.on('updateFormData', updateFormData);

      const select = (ids: string[]) => {
        canvas.selectSpecDisplays(ids);
        updateSelectedElements(ids.map(id => ({ id, type: 'RECT', isFill: false })));
      };
      const offered = () => source.getProcessingTypes({ mode: deviceValues.mode, imageType: 'VECTOR' });
      const scheme = { type: SCHEME, data: { power: 7, speed: 70, repeat: 7 } };
      const steps = [
        () => select(random.pick([['a'], ['b'], ['b', 'c'], ['a', 'b', 'c']])),
        () => canvas.updateDisplayObjectsAttributes({ x: random.below(200) }),
        () => elementDataHandler('processingType', random.pick(offered()).value),
        () => elementDataHandler(random.pick(['power', 'speed', 'repeat']), 1 + random.below(20)),
        () => elementDataHandler('materialType', scheme),
        () => elementDataHandler('processIgnore', random.chance()),
        () => deviceDataHandler('mode', { value: random.pick([LASER_PLANE, LASER_CYLINDER]) }),
      ];
      const record = () =>
        cloneDeep({
          mode: source.currentDeviceData.mode,
          displays: source.getProcessingData(),
          drawn: canvas.getMultiDisplayJSON('all').sort((one, other) => one.id!.localeCompare(other.id!)),
        });

      select(['a', 'b', 'c']);
      const history = useOperationStore();
      const begin = history.stackPointer;
      const start = record();
      vi.useFakeTimers({ toFake: ['Date'] });
      for (let count = 0; count < 500; count++) {
        vi.advanceTimersByTime(1000);
        random.pick(steps)();
        await Promise.resolve();
      }
      vi.useRealTimers();
      expect(history.stackPointer - begin).toBeGreaterThan(200);
      const end = record();
      expect(end).not.toEqual(start);
      expect(deviceValues.mode).toBe(source.currentDeviceData.mode);
      while (history.stackPointer > begin) await history.undo();
      expect(record()).toEqual(start);
      expect(deviceValues.mode).toBe(start.mode);
      while (history.enableRedo) await history.redo();
      expect(record()).toEqual(end);
    }),
  60_000,
);

it('brings an element back with its own parameters when a mode set before it was undone as well', async () => {
  const { editor, source } = await openProject();
  const { deviceDataHandler, updateCanvasId } = useDataSource();
  const history = useOperationStore();
  const copyAll = () => {
    editor.canvas!.selectSpecDisplays(editor.canvas!.getInteractiveElements().map(({ id }) => id));
    QCanvasManager.clipboardData = {
      canvasId: editor.currentId,
      data: editor.canvas!.exportSelectedJSON({ texture: true })!,
    };
  };
  editor.canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  updateCanvasId(editor.currentId);
  source.elements = [{ id: 'a', type: 'RECT', isFill: false }];
  source.setProcessDataValues('power', 55);
  copyAll();
  await editor.editorAddCanvas();
  updateCanvasId(editor.currentId);

  deviceDataHandler('mode', { value: LASER_CYLINDER });
  editor.canvas!.importCopyPasteData(cloneDeep(QCanvasManager.clipboardData.data), {});
  await vi.waitFor(() => expect(Object.keys(source.getProcessingData())).toHaveLength(1));
  const pasted = cloneDeep(source.getProcessingData());
  expect(JSON.stringify(pasted)).toContain('"power":55');
  copyAll();
  await history.undo();
  await history.undo();
  expect(source.getProcessingData()).toEqual({});
  await history.redo();
  await history.redo();
  expect(source.getProcessingData()).toEqual(pasted);
});

it('cuts again what was cut when a mode that can’t was undone, made again and left', async () => {
  const { editor, source } = await openProject();
  const { deviceDataHandler, updateCanvasId } = useDataSource();
  editor.canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  updateCanvasId(editor.currentId);
  source.elements = [{ id: 'a', type: 'RECT', isFill: false }];
  source.setProcessingType('a', PROCESSING_TYPE.VECTOR_CUTTING);
  deviceDataHandler('mode', { value: LASER_CYLINDER });
  await useOperationStore().undo();
  await useOperationStore().redo();
  expect(source.getProcessingData().a.processingType).toBe(PROCESSING_TYPE.VECTOR_ENGRAVING);
  deviceDataHandler('mode', { value: LASER_PLANE });
  expect(source.getProcessingData().a.processingType).toBe(PROCESSING_TYPE.VECTOR_CUTTING);
});

it('doesn’t bring back the heights of a workpiece that has made room for another one', async () => {
  const { editor, source } = await openProject();
  const { deviceDataHandler, updateCanvasId } = useDataSource();
  updateCanvasId(editor.currentId);
  deviceDataHandler('curve', 'a low bowl');
  deviceDataHandler('lightSourceMode', 'red');
  useMaterialOperation().recordHistory({ id: 0 }, { id: 7 });
  deviceDataHandler('curve', 'a high bowl');
  await useOperationStore().undo();
  expect(source.currentModeData).toMatchObject({ lightSourceMode: 'red', curve: 'a high bowl' });
  await useOperationStore().undo();
  expect(source.currentModeData).toMatchObject({ lightSourceMode: 'auto', curve: 'a high bowl' });
});

it('still knows what was measured when the mode for it was undone and made again', async () => {
  const { editor, source } = await openProject();
  const { deviceDataHandler, updateCanvasId } = useDataSource();
  updateCanvasId(editor.currentId);
  deviceDataHandler('mode', { value: LASER_CYLINDER });
  deviceDataHandler('curve', 'a bowl');
  await useOperationStore().undo();
  expect(source.currentModeData.curve).toBeUndefined();
  await useOperationStore().redo();
  expect(source.currentModeData.curve).toBe('a bowl');
});

it('cuts as before what was on a deleted canvas that came back while another machine was chosen', async () => {
  const { editor, source, machine } = await openProject();
  Object.assign(neighbours, { job: { DataSourceManage }, materials: { localMaterial: [] } });
  Object.assign(neighbours.device, { setLastDisplayData });
  const printer = createMachine('KM610');
  printer.processingTypes.splice(1, 1);
  const changeTo = async (ext: typeof machine, left?: unknown) => {
    const { projectData } = source;
    const isLeft = source.whatIsLeft();
    DataSourceManage.update(ext);
    neighbours.device.ext = ext;
    useDeviceOperation().clearDeviceHistory();
    await setLastDisplayData(projectData, {}, [], left);
    return isLeft;
  };
  const { id } = await editor.editorAddCanvas();
  source.canvasId = id;
  editor.canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  source.elements = [{ id: 'a', type: 'RECT', isFill: false }];
  source.setProcessingType('a', PROCESSING_TYPE.VECTOR_CUTTING);
  source.setProcessDataValues('power', 55);
  await editor.editorRemoveCanvas({ id });
  source.canvasId = editor.currentId;

  // There and back once more: what was deleted is still known then.
  const left = await changeTo(printer);
  await changeTo(machine, left);
  const leftAgain = await changeTo(printer);
  await useOperationStore().undo();
  expect(source.data[id].displays.a.processingType).toBe(PROCESSING_TYPE.VECTOR_ENGRAVING);
  await changeTo(machine, leftAgain);
  const { processingType, data } = source.data[id].displays.a;
  expect(processingType).toBe(PROCESSING_TYPE.VECTOR_CUTTING);
  expect(data[processingType].parameter.customize).toMatchObject({ power: 55 });
});
