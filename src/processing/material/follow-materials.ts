import { watch, type Ref } from 'vue';
import type { Material } from '@/protocol/materials';
import { machine } from '../machine';
import { DataSourceManage } from '../parameters/data-source-manage';

interface MaterialField {
  /** The id of the canvas's material. */
  value?: number | null;
  handler?: (material: Material & { justUpdateProcessingData?: boolean }) => unknown;
}

/** Keeps the canvas's material among those that are `listed`, and its recommendations up to date with them. */
export function followMaterials(
  field: MaterialField,
  { all, listed, choose }: { all: Ref<Material[]>; listed: Ref<Material[]>; choose: (id: number) => Promise<unknown> },
): void {
  const findOwn = () => listed.value.find(({ id }) => id === field.value);

  watch(
    () => listed.value.map(({ id }) => Number(id)).join(),
    async () => {
      const hasPower = [machine.power].flat().some(watts => Number(watts) > 0);
      const isListed = listed.value.some(({ id }) => Number(id) === field.value);
      if (!isListed && field.value && hasPower && machine.ext) await choose(0);
      const source = DataSourceManage.dataSource;
      const material = findOwn();
      if (field.value && material && source && !source.getOfficialMaterial())
        source.officialMaterial = { id: source.canvasId, value: material };
    },
    { immediate: true },
  );
  watch(
    all,
    () => {
      const material = findOwn();
      // Its recommendations may be newer than those in use.
      if (material && Number(field.value) > 0) void field.handler?.({ ...material, justUpdateProcessingData: true });
    },
    { immediate: true },
  );
}
