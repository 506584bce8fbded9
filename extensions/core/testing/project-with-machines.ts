import { host } from '@/project/testing/fake-host';
import { isEqual } from 'lodash-es';
import { vi } from 'vitest';
import { computed, effectScope, watch } from 'vue';
import { followMachineKind } from '@/editor/page/canvas-area/switch-view-type';
import { useConnectorStore } from '@/devices/connector/connector-store';
import type { Contexts } from '@/devices/extension/contexts';
import { useSwitchExtConfirm } from '@/devices/connect/switch-ext-confirm';
import { ExtManager } from '@/devices/extension/ext-manager';
import { builtInMaterials } from '@/library/materials/built-in-materials';
import { followMaterialList } from '@/library/materials/follow-material-list';
import { useMaterialStore } from '@/library/materials/material-store';
import { DataSourceManage } from '@/processing/parameters/data-source-manage';
import { useDataSource } from '@/processing/parameters/use-data-source';
import { HistoryEventEmitterType } from '@/project/history/names';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { openEditor } from '@/project/testing/open-editor';
import type { extensionOf } from '../model-extension';

export const MACHINES = [
  { extId: 'Marlo', snCode: 'A', power: 10 },
  { extId: 'Marlo', snCode: 'B', power: 20 },
  { extId: 'KM610', snCode: 'C', power: 1200 },
  { extId: 'KM410', snCode: 'D', power: 0 },
] as const;

/** The page follows a step within a few turns. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 4; turn++) await new Promise(done => setTimeout(done));
}

/** A project whose forms, materials and machines work together as on its page, without anything that is drawn or sent. */
export async function openProjectWithMachines(...given: Parameters<typeof openEditor>) {
  const editor = await openEditor(...given);
  host.answer = event => (event === 'GetMaterialListByDeviceId' ? JSON.stringify(builtInMaterials) : undefined);
  vi.stubGlobal('EXTENSION_VERSION', '1.0.0');
  ExtManager.exts.clear();
  const packages = {
    Marlo: await import('../../marlo'),
    KM610: await import('../../km610'),
    KM410: await import('../../km410'),
  };
  const contexts = {
    appContext: { editorStore: editor, batchTemplateService: {} },
    deviceContext: {},
  } as Contexts;
  vi.spyOn(ExtManager, 'load').mockImplementation(async (extId, info) => {
    const { Ext } = packages[extId as keyof typeof packages] as { Ext: ReturnType<typeof extensionOf> };
    const ext = Object.assign(new Ext(contexts), { onActive: () => {} });
    ext.deviceInfo = info;
    ExtManager.exts.add(ext);
    return ext;
  });
  const connector = useConnectorStore();
  const materials = useMaterialStore();
  Object.assign(neighbours, { device: connector, materials, job: { DataSourceManage, useDataSource } });

  async function changeMachine(next: (typeof MACHINES)[number]): Promise<void> {
    const id = `${next.extId}:${next.snCode}${next.power ? `:${next.power}` : ''}`;
    await connector.updateCurrentInstanceId(await connector.loadExt(id, next as object));
    if (useSwitchExtConfirm().question) useSwitchExtConfirm().answer(true);
    await settle();
  }
  const scope = effectScope();
  scope.run(followMachineKind);
  // A page that opens a project gets the project's machine.
  const [, isNew = true] = given;
  if (isNew) await changeMachine(MACHINES[0]);

  const forms = scope.run(() => {
    const own = useDataSource();
    followMaterialList();
    const selected = computed(() => editor.selected.data.map(({ id, type, isFill }) => ({ id, type, isFill })));
    const handOver = () => own.updateSelectedElements(selected.value as never);
    const showCanvas = () => {
      own.updateCanvasId(editor.currentId);
      handOver();
    };
    watch(() => [editor.currentId, connector.currentInstanceId], showCanvas, { immediate: true });
    watch(selected, (now, before) => {
      if (!isEqual(now, before)) handOver();
    });
    DataSourceManage.dataSource!.on('updateFormData', own.updateFormData);
    useOperationStore().subscribeEvent(HistoryEventEmitterType.UNDO, own.updateFormData);
    return own;
  })!;
  const source = DataSourceManage.dataSource!;
  return { editor, connector, materials, forms, source, changeMachine, close: () => scope.stop() };
}
