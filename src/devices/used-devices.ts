import { deviceService } from '@/platform/bridge';
import { postMessageToAllView } from '@/platform/view-messages';
import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import { openSharedDatabase, type IndexedDBWrapper } from '@/platform/shared-database';
import type { ConnectionWay } from '@/project/device-extension';
import { usedKeyOf } from './connector/instance-id';

/** A machine that the user has connected before. Its package decides what else is kept of it. */
export interface UsedDeviceRecord {
  /** Extension id and serial number, joined by a colon. */
  instanceId: string;
  extId?: string;
  snCode?: string;
  power?: number | number[];
  name?: string;
  type?: string;
  connectIdentity?: string;
  connectList?: ConnectionWay[];
  /** Milliseconds, or "yyyy_MM_dd_HH_mm_ss" from earlier versions. */
  updateTime?: string | number;
  machineType?: string;
  productID?: string;
  shouldShowGuide?: boolean;
  [field: string]: unknown;
}

const STORE = 'used';
const TAKEN_OVER = 'formerMachinesTakenOver';

/** The machines that all views and their packages know of. */
export class ExtIndexDBWrapper {
  private static instance: ExtIndexDBWrapper | undefined;
  private database: Promise<IndexedDBWrapper> | undefined;
  /** The end of the chain of additions, each of which reads what the one before has written. */
  private queue: Promise<unknown> = Promise.resolve();

  static getInstance(): ExtIndexDBWrapper {
    return (this.instance ??= new ExtIndexDBWrapper());
  }

  openDB(): Promise<IndexedDBWrapper> {
    this.database ??= openSharedDatabase('device', { version: 1, stores: { [STORE]: { keyPath: 'instanceId' } } });
    this.database.catch(() => (this.database = undefined));
    return this.database;
  }

  async getAllData(): Promise<UsedDeviceRecord[]> {
    return (await this.openDB()).getAllData(STORE);
  }

  async getCount(): Promise<number> {
    return (await this.getAllData()).filter(({ instanceId }) => typeof instanceId === 'string' && instanceId).length;
  }

  async get(instanceId: string): Promise<UsedDeviceRecord | undefined> {
    return (await this.openDB()).getData(STORE, instanceId);
  }

  async update(record: UsedDeviceRecord): Promise<void> {
    await (await this.openDB()).updateData(STORE, record);
  }

  async remove(instanceId: string): Promise<void> {
    await (await this.openDB()).deleteData(STORE, instanceId);
    this.tell();
  }

  /** Lays the record over the one that is there. */
  add(record: UsedDeviceRecord): Promise<void> {
    const added = this.queue.then(() => this.merge(record));
    this.queue = added.catch(() => {});
    return added;
  }

  closeDB(): void {
    this.database = undefined;
  }

  private async merge(record: UsedDeviceRecord): Promise<void> {
    const [extId = ''] = record.instanceId.split(':');
    if (!extId) return;
    const database = await this.openDB();
    // Earlier versions kept machines without a serial number under their model.
    if (extId !== record.instanceId && (await this.get(extId))) await database.deleteData(STORE, extId);
    const known = await this.get(record.instanceId);
    await database.updateData(
      STORE,
      known ? { ...known, ...record } : { id: crypto.randomUUID(), createdAt: Date.now(), ...record },
    );
    this.tell();
  }

  /** Earlier versions kept the machines in a file of the host, by instance id. They come over once. */
  async takeOverFormer(): Promise<void> {
    if (localStorage.getItem(TAKEN_OVER)) return;
    if ((await this.getCount()) === 0)
      for (const [instanceId, record] of Object.entries(await deviceService.getUsedDevices()))
        await this.add({ ...(record as object), instanceId: usedKeyOf(instanceId) });
    localStorage.setItem(TAKEN_OVER, 'true');
  }

  private tell(): void {
    void postMessageToAllView({ eventName: ALL_VIEW_EVENT.UpdateUsedDevice });
  }
}
