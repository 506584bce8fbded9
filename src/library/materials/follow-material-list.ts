import { isEqual, sortBy } from 'lodash-es';
import { watch } from 'vue';
import { logger } from '@/platform/logger';
import type { Material } from '@/protocol/materials';
import { deviceValues } from '@/project/device-values';
import { areJobScreensShown } from '@/project/job-screens';
import { neighbours } from '@/project/neighbours';
import { useMaterialStore } from './material-store';

/** Keeps the canvas's material up to date with the list. What a job is being made of stays as it is until its end. */
export function followMaterialList(): void {
  const store = useMaterialStore();
  const byId = (materials: Material[]) => sortBy(materials, 'id');
  const hasPower = () => [neighbours.device.currentPower ?? 0].flat().some(watts => Number(watts) > 0);
  let known = byId(store.materialList);

  const chosen = () => deviceValues.material as unknown;
  watch([() => store.materialList, areJobScreensShown, chosen, () => store.isListLoaded], ([list]) => {
    if (areJobScreensShown()) return;
    const before = known;
    known = byId(list);
    const id = chosen();
    const entryIn = (materials: Material[]) => materials.find(material => material.id === id);
    const [now, then] = [entryIn(known), entryIn(before)];
    if (now) {
      if (Number(id) > 0 && !isEqual(now, then)) store.refreshMaterial(id);
      return;
    }
    // A list that is still on its way says nothing.
    if (typeof id !== 'number' || !hasPower() || !store.isListLoaded) return;
    logger.info('不支持该材料', id);
    store.setMaterialData(0);
  });
}
