import { type MessageHandlers } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import { getSupportModeList, type Material } from '@/platform/materials';
import { getJsonFromLocalStorage } from '@/platform/settings';
import { postMessageToAllView } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { builtInMaterials } from './built-in-materials';
import { materialUtil } from './material-file';

type Id = string | number;

/** The latest first. Materials that were never used follow as they come. */
const USED_KEY = 'usedMaterials';
const MOST_REMEMBERED = 100;

/** The materials of the whole application: those that came with it, and those that projects have brought along. */
class MaterialList {
  private readonly own = materialUtil.readMaterialData();

  private usedIds(): Id[] {
    const ids: unknown = getJsonFromLocalStorage(USED_KEY);
    return Array.isArray(ids) ? (ids as Id[]) : [];
  }

  private async all(): Promise<Material[]> {
    const byId = new Map(builtInMaterials.map(material => [material.id, material]));
    for (const material of await this.own) byId.set(material.id, material);
    const used = this.usedIds();
    const rankOf = ({ id }: Material) => (used.includes(id as Id) ? used.indexOf(id as Id) : used.length);
    return [...byId.values()].sort((a, b) => rankOf(a) - rankOf(b));
  }

  async ofDevice(deviceId: string): Promise<Material[]> {
    return (await this.all()).filter(material => getSupportModeList(material, deviceId).length > 0);
  }

  async find(id: Id): Promise<Material | undefined> {
    return (await this.all()).find(material => String(material.id) === String(id));
  }

  setFirst(id: Id): void {
    const used = [id, ...this.usedIds().filter(other => other !== id)].slice(0, MOST_REMEMBERED);
    localStorage.setItem(USED_KEY, JSON.stringify(used));
  }

  async add(materials: Material[]): Promise<void> {
    const own = await this.own;
    for (const material of materials) {
      const place = own.findIndex(({ id }) => id === material.id);
      own.splice(place < 0 ? own.length : place, place < 0 ? 0 : 1, material);
    }
    await materialUtil.writeMaterialData(own);
    await postMessageToAllView({ action: COMMON_VIEW_EVENT.UpdateLocalMaterial });
  }
}

/** What the tab bar's page answers to projects. */
export function materialMessages(): MessageHandlers {
  const list = new MaterialList();
  return {
    [COMMON_VIEW_EVENT.GetMaterialListByDeviceId]: async ({ data }) =>
      JSON.stringify(await list.ofDevice(data.deviceId)),
    [COMMON_VIEW_EVENT.GetLocalMaterialDetail]: async ({ data }) => (await list.find(data.materialId)) ?? null,
    [COMMON_VIEW_EVENT.SetMaterialToFirst]: ({ data }) => list.setFirst(data.materialId),
    [COMMON_VIEW_EVENT.AddMaterialList]: async ({ data }) => {
      const materials: unknown = JSON.parse(data.materialListJsonStr);
      if (Array.isArray(materials)) await list.add(materials as Material[]);
      else logger.warn('=> AddMaterialList', 'no list');
    },
    // This page has told the others.
    [COMMON_VIEW_EVENT.UpdateLocalMaterial]: () => undefined,
  };
}
