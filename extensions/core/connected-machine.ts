import { pick } from 'lodash-es';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { DeviceApiEntry, DeviceApis, DeviceService, MachineHandle } from '@/bridge/device-types';
import { BaseExtension } from '@/devices/extension/base-extension';
import type { DeviceInfo, Values } from '@/project/device-extension';
import { CONNECT_TYPE, PROCESSING_EVENT } from '@/protocol/processing';
import { commandEntries, MachineConnection, orders } from './connection';
import { FirmwareUpdates } from './firmware-updates';
import { isNetworkMachine } from './sending';

/** What other projects and the next start know of it. */
const FACTS = ['extId', 'snCode', 'productID', 'power', 'name', 'version'];
const WAYS = ['type', 'connectIdentity', 'connectList'];

/** A machine that understands our commands: how it is reached, what it is, and where it can work. */
export class ConnectedMachine extends BaseExtension {
  override readonly version = EXTENSION_VERSION;
  protected readonly orders = orders;
  readonly firmwareUpdates = new FirmwareUpdates(this);

  // ---- connecting

  /** It may be lost meanwhile. */
  lastConnection?: MachineConnection;
  get connection(): MachineConnection {
    if (!this.lastConnection || !this.connected) throw new Error('The machine is not connected.');
    return this.lastConnection;
  }
  override get apis(): DeviceApis {
    return this.lastConnection?.named ?? {};
  }

  override getProtocolConfig(): DeviceApiEntry[] {
    return commandEntries;
  }
  override updateVersionMatchConfig() {
    return { heartbeat: true, wifiStrength: true, wifiSetLimit: true };
  }

  override async init(handle: MachineHandle, type: CONNECT_TYPE): Promise<Partial<DeviceInfo>> {
    await super.init(handle, type);
    this.lastConnection = new MachineConnection(handle);
    const { snCode, power, name, version } = await this.lastConnection.facts();
    return { snCode, power, name, version };
  }

  override async onConnected(): Promise<void> {
    this.connected = true;
    // From now on its brakes are offered, and whatever follows may wait for lost answers.
    const { entrust } = this.contexts.deviceContext.deviceService as Partial<DeviceService>;
    await entrust?.(this.deviceInfo.connectIdentity, { ...this.orders, machine: this.usedInstanceId });
    await this.noteUse();
    await this.firmwareUpdates.forget();
  }

  override onDisconnect(error?: unknown): void {
    if (!this.connected) return;
    super.onDisconnect(error);
    this.deviceInfo = { currentStatus: PROCESSING_EVENT.DISCONNECT };
  }

  // ---- its record among the used machines, which all projects share

  private async noteUse(): Promise<void> {
    const used = await this.contexts.appContext.indexedDBWrapper.get(this.usedInstanceId).catch(notKept);
    // Another project may have reached it by ways that this one doesn't know.
    if (used?.connectList) this.deviceInfo = { connectList: used.connectList };
    const { connectIdentity: id, type } = this.deviceInfo;
    const shouldShowGuide = used?.shouldShowGuide ?? true;
    this.deviceInfo = { connectList: this.getConnectList({ id, type }), shouldShowGuide };
    const { machineType } = this;
    await this.remember({ ...pick(this.deviceInfo, FACTS, WAYS), machineType, shouldShowGuide });
    // Another project may have renamed it since it was asked, and its record just took the old name.
    const name = await this.lastConnection!.ask('name').catch(() => '');
    if (!name || name === this.deviceInfo.name) return;
    this.deviceInfo = { name };
    await this.remember({ name });
  }

  override async updateUsedDevice(fields: Values): Promise<void> {
    const updateTime = Date.now();
    await this.contexts.appContext.indexedDBWrapper.add({ instanceId: this.usedInstanceId, ...fields, updateTime });
  }

  /** A full disk takes no note. That keeps nobody from a machine, least of all from one that works. */
  async remember(fields: Values): Promise<void> {
    await this.updateUsedDevice(fields).catch(notKept);
  }

  // ---- what its settings show

  override async onPageActive(needInitDeviceInfo?: boolean): Promise<void> {
    if (needInitDeviceInfo) await this.initDeviceInfo();
  }
  override async initDeviceInfo(): Promise<void> {
    if (!this.lastConnection || !this.connected) return;
    const { name, version } = await this.lastConnection.facts();
    const wifiAddress = await this.lastConnection.ask('address').catch(() => '');
    const { connectIdentity } = this.deviceInfo;
    // One that is reached over the network is in a network, whatever its Wi-Fi says.
    const otherAddress = isNetworkMachine(connectIdentity) ? connectIdentity : '';
    this.deviceInfo = { name, version, ip: wifiAddress.replace('0.0.0.0', '') || otherAddress };
  }

  override async checkFirmwareShouldUpdate(): Promise<{ shouldUpdate: boolean }> {
    return { shouldUpdate: (await this.firmwareUpdates.find()) !== undefined };
  }

  /** What no machine can show or store. */
  checkCharValidity(name: string | undefined, messageKey: string): void {
    if (name && /["\r\n]/.test(name)) this.warn(messageKey);
  }
  warn(contentI18nKey: string): void {
    this.contexts.appContext.showMessage({ contentI18nKey, type: 'warning', instanceId: this.instanceId });
  }

  // ---- the work area

  /** Whether the project is worked on for this machine. */
  isActive = false;

  override onActive(): void {
    // One that comes back finds its canvases as it left them.
    if (!this.isActive) this.showArea();
    this.isActive = true;
    // It went on while nobody could hear it.
    if (this.isInProcessing) void this.contexts.appContext.correctTime(this);
    if (this.connected) void this.contexts.appContext.showGuideFromDevice();
    else void this.firmwareUpdates.offerAgain();
  }
  override onInactivate(): void {
    this.isActive = false;
  }
  override onCanvasIdUpdate(): void {
    this.showArea();
  }

  /** In millimetres: what can be worked on. */
  protected get sheet(): { width: number; height: number } {
    return this.config.processingArea.base;
  }

  /** What lies on the canvas's sheet can be made. */
  showArea(): void {
    const canvas = this.contexts.appContext.editorStore.canvas as QCanvas | undefined;
    const { width: viewportWidth, height: viewportHeight } = this.sheet;
    if (!canvas || (canvas.viewport.worldWidth === viewportWidth && canvas.viewport.worldHeight === viewportHeight))
      return;
    canvas.resizeViewport({ viewportWidth, viewportHeight });
  }

  get isDangerousMaterial(): boolean {
    return this.contexts.appContext.isDangerousMaterial;
  }
}

const notKept = (error: unknown) => void console.warn('=> used machine', error);
