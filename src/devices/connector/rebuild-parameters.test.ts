// @vitest-environment happy-dom
import { connect } from '../testing/plugged-machines';
import { expect, it, vi } from 'vitest';
import { keepBlocks } from '@/project/document/opened-document';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { rectangle } from '@/project/testing/open-editor';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { useSwitchExtConfirm } from '../connect/switch-ext-confirm';
import { useConnectorStore } from './connector-store';

it('gives parameters back to the kind of machine that they were left with', async () => {
  const resetData = vi.fn();
  const dataSource = { projectData: new Map(), resetData, whatIsLeft: () => useConnectorStore().currentInstanceId };
  Object.assign(neighbours.job.DataSourceManage!, { dataSource });
  const changeTo = async (path: string) => {
    await connect(path);
    if (useSwitchExtConfirm().question) useSwitchExtConfirm().answer(true);
    await vi.waitFor(() => expect(useConnectorStore().ext?.deviceInfo.connectIdentity).toBe(path));
    return resetData.mock.lastCall?.[3];
  };
  await changeTo('usb1');
  expect(await changeTo('usb3')).toBeUndefined();
  expect(await changeTo('usb2')).toBeUndefined();
  expect(await changeTo('usb3')).toBe('KM610:C:1200');
  expect(await changeTo('usb1')).toBe('Marlo:A:10');
  expect(await changeTo('usb2')).toBe('Marlo:B:20');
});

it.each([
  ['its settings to the machine of a project', 'usb1', 'setProjectData'],
  ['the usual ones to a stronger machine', 'usb2', 'resetData'],
  ['the usual ones to another machine', 'usb3', 'resetData'],
] as const)('gives %s whose package has come after the project was opened', async (_, path, wanted) => {
  const source = { setProjectData: vi.fn(), resetData: vi.fn(), emit() {} };
  const manage = neighbours.job.DataSourceManage!;
  manage.init = () => Object.assign(manage, { dataSource: source });
  neighbours.device = useConnectorStore() as never;
  const data = new Map([['canvas', { mode: 'LASER_PLANE' }]]);
  const device = { id: 'Marlo', power: 10, data, materialList: [], materialTypeList: [] };
  keepBlocks({ extId: 'Marlo', device } as never);
  await connect(path);
  const { setProjectData, resetData } = source;
  const taken = {
    setProjectData: setProjectData.mock.calls.map(([given]) => given === data),
    resetData: resetData.mock.calls.map(() => true),
  };
  expect(taken).toEqual({ setProjectData: [], resetData: [], [wanted]: [true] });
});

it.each([
  ['its own', 'usb1'],
  ['another', 'usb3'],
])('tells %s machine, which comes late, what a project cuts, also where that was deleted', async (_, path) => {
  const source = { setProjectData: vi.fn(), resetData: vi.fn(), emit() {} };
  const manage = neighbours.job.DataSourceManage!;
  manage.init = () => Object.assign(manage, { dataSource: source });
  neighbours.device = useConnectorStore() as never;
  const { canvas } = useEditorStore();
  canvas!.importDisplayJSON([rectangle('a')], { createNewID: false });
  const cut = { type: 'RECT', processingType: PROCESSING_TYPE.VECTOR_CUTTING, data: {} };
  const displays = new Map(['a', 'gone'].map(id => [id, cut]));
  const device = { id: 'Marlo', power: 10, data: new Map([[canvas!.id, { mode: 'LASER_PLANE', displays }]]) };
  keepBlocks({ extId: 'Marlo', device } as never);
  await connect(path);
  if (path === 'usb1') {
    const [, [{ displays: known }]] = source.setProjectData.mock.lastCall!;
    expect(known).toMatchObject([{ id: 'a' }, { id: 'gone', type: 'RECT' }]);
  } else
    expect(source.resetData.mock.lastCall![0]).toMatchObject([{ displays: [{ ...cut, id: 'a', data: undefined }] }]);
});
