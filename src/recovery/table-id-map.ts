/*
 * Remembers, for as long as the page runs, which row id each canvas has in each of three tables.
 * The table type picks one of the maps, and reading, writing and clearing all go through that
 * choice, so an unknown type throws before anything changes. The one instance below is shared by
 * whoever imports it.
 */
import { TableIdMapType } from '@/recovery/sync-names';

/** Which row of each table belongs to a canvas. */
class TableIdMapManager {
  readonly canvasTableIdMap = new Map<string, string>();
  readonly processParamsTableIdMap = new Map<string, string>();
  readonly assetsTableIdMap = new Map<string, string>();

  getMap(type: TableIdMapType): Map<string, string> {
    if (!Object.values(TableIdMapType).includes(type))
      throw new Error(`[云存储]: 获取对应的 Map 对象类型不存在: ${type}`);
    // Works because the values of the type are the names of the fields above: a new table needs
    // both.
    return this[type];
  }
  setItem(type: TableIdMapType, canvasId: string, keyId = crypto.randomUUID()): string {
    this.getMap(type).set(canvasId, keyId);
    return keyId;
  }
  getItem(type: TableIdMapType, canvasId: string): string | undefined {
    return this.getMap(type).get(canvasId);
  }
  hasItem(type: TableIdMapType, canvasId: string): boolean {
    return this.getMap(type).has(canvasId);
  }
  deleteItem(type: TableIdMapType, canvasId: string): void {
    this.getMap(type).delete(canvasId);
  }
  clearMap(type: TableIdMapType): void {
    this.getMap(type).clear();
  }
  clearAllMap(): void {
    for (const type of Object.values(TableIdMapType)) this.clearMap(type);
  }

  keysOf(type: TableIdMapType, canvasIds: readonly string[]): string[] {
    // Canvases without a row are left out, so the result can be shorter than the list passed in.
    return canvasIds.flatMap(id => this.getItem(type, id) ?? []);
  }
}

export const tableIdMapManager = new TableIdMapManager();
