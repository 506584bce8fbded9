// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { addFeature, useOperationStore } from '@/project';
import { QCanvasManager } from '@/project/canvases/registry';
import { flushProcessParameters } from '@/project/project-mirror';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { PROCESSING_MODE } from '@/protocol/processing';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { useProjectStorage } from '@/recovery/project-storage';
import { readCopyState } from '@/recovery/unsaved-mark';
import { createMachine } from '../testing/scripted-machine';
import { DataSourceManage } from './data-source-manage';
import { useDataSource } from './use-data-source';

const PROJECT = 'kept';
let canvasId: string;
let forms: ReturnType<typeof useDataSource>;

beforeEach(async () => {
  const editor = await openEditor(PROJECT, false);
  const machine = createMachine();
  DataSourceManage.init(machine, QCanvasManager);
  const source = DataSourceManage.dataSource!;
  addFeature({ services: { device: { ext: machine, dataSource: source as never, currentInstanceId: 'one' } } });
  await useProjectStorage().handleCreateProject({ id: PROJECT, name: 'Kept' });
  await editor.initEditor();
  canvasId = editor.currentId;
  editor.canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  source.canvasId = canvasId;
  forms = useDataSource();
  editor.canvas!.selectSpecDisplays(['a']);
  forms.updateSelectedElements([{ id: 'a', type: 'RECT', isFill: false }]);
});

/** What a start after a crash would find. */
const inCopy = async () => {
  await flushProcessParameters();
  const [row] = (await useProcessParamsStorage().handleGetProcessParamsData([canvasId])) ?? [];
  const displays = new Map(row?.displays as [string, any][]);
  const { processingType, data } = displays.get('a');
  return { mode: row?.mode, power: data[processingType].parameter.customize.power };
};

it('has the mode and the values that were seen last, also after undo and redo', async () => {
  const { undo, redo } = useOperationStore();
  const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;
  forms.elementDataHandler('power', 7);
  forms.deviceDataHandler('mode', { value: LASER_CYLINDER });
  expect(await inCopy()).toEqual({ mode: LASER_CYLINDER, power: 7 });
  await undo();
  expect(await inCopy()).toEqual({ mode: LASER_PLANE, power: 7 });
  await undo();
  expect(await inCopy()).toEqual({ mode: LASER_PLANE, power: 20 });
  await redo();
  await redo();
  expect(await inCopy()).toEqual({ mode: LASER_CYLINDER, power: 7 });
});

it('counts as unsaved work when something is undone or made again after saving', async () => {
  const { undo, redo } = useOperationStore();
  const { noteSaved } = useCloudStorageActionStore();
  forms.elementDataHandler('power', 7);
  for (const step of [undo, redo]) {
    await noteSaved();
    expect(await readCopyState(PROJECT)).toBe('saved');
    await step();
    await vi.waitFor(async () => expect(await readCopyState(PROJECT)).toBe('unsaved'));
  }
});
