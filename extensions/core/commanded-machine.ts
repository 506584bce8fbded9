import type { DeviceService } from '@/bridge/device-types';
import { FRAME_FILE, type MachineStatus, quote } from '@/protocol/machine-commands';
import { type OrderName, type OrderTarget, REFUSES } from '@/protocol/machine-orders';
import { ERROR_MESSAGE, PROCESSING_EVENT } from '@/protocol/processing';
import { whileAwake } from '@/protocol/while-awake';
import type { FirmwareUpdates } from './firmware-updates';
import { JobBuilder } from './job-builder';
import { sendFile } from './sending';

const FRAMING: string[] = [PROCESSING_EVENT.FRAME_READY, PROCESSING_EVENT.FRAME_WORKING];

/** What people tell a machine at work, and the way round a job, which it shows for whoever asks. */
export class CommandedMachine extends JobBuilder {
  /** Through the host, which goes on where this page ends, and brakes also when the machine is just away. */
  protected async steer(
    name: OrderName,
    about: Omit<OrderTarget, 'connectIdentity'> = { taskId: this.deviceInfo.taskId },
    byItself = () => this.connection.command(name),
  ): Promise<void> {
    const { connectIdentity } = this.deviceInfo;
    const { order } = this.contexts.deviceContext.deviceService as Partial<DeviceService>;
    if (!(await order?.({ connectIdentity, ...about }, name))) await byItself();
  }

  private async whileTrue(flag: string, run: () => Promise<void>): Promise<void> {
    this.reactiveData[flag] = true;
    try {
      await run();
    } finally {
      this.reactiveData[flag] = false;
    }
  }
  override pauseProcessing(job = this.currentTask): Promise<void> {
    return this.whileTrue('pauseProcessingLoading', () => this.steer('pause', { taskId: job }));
  }
  override continueProcess(job = this.currentTask): Promise<void> {
    return this.steer('resume', { taskId: job });
  }
  override cancelProcessing(job = this.currentTask): Promise<void> {
    return this.whileTrue('cancelProcessingLoading', () => this.steer('stop', { taskId: job }));
  }

  // ---- whether it is free

  /** Whoever wants to move the head, or to send what does, asks first. Answers the text that tells why it isn't free. */
  async makeRoom(): Promise<string | undefined> {
    await this.endOwnFraming();
    return this.whyBusy();
  }
  private whyBusy(): string | undefined {
    if (!this.connected || !this.machine) return 'device.status.please_connect_device';
    if (this.isInProcessing) return 'device.km610.device_working_please';
    return this.isFraming ? 'device.process.in_walk_border_status' : undefined;
  }

  /**
   * On its way to the machine a job may have spent minutes. Somebody at another computer has a hand there by now, while
   * the way round their piece is shown, or has left something else where this one was measured.
   */
  protected insistOnPlace(measured: string | undefined): void {
    if (this.bed.isOther(measured)) this.refuse('v2_2.measure_surface_revolution');
    if (this.isFraming) this.refuse('device.process.in_walk_border_status');
  }
  protected refuse(reason: string): never {
    this.warn(reason);
    // The user knows why.
    throw Object.assign(new Error(ERROR_MESSAGE.CANCEL), { code: -1 });
  }

  // ---- the way round a job

  private get isFraming(): boolean {
    return this.connected && FRAMING.includes(this.deviceInfo.currentStatus);
  }
  /** What this page has begun makes room for what it begins next. */
  private framesForPage = false;

  override async startWalkBorder(gcode: string): Promise<void> {
    const insistOnRoom = () => {
      const reason = this.whyBusy();
      if (reason) this.refuse(reason);
    };
    await this.endOwnFraming();
    insistOnRoom();
    this.insistOnPlace(await this.bed.readMeasured(this.framedManifest));
    const { fileHelper, appDataPath } = this.contexts.deviceContext;
    const path = `${this.taskManager.tempTask.gcodeRoot}${FRAME_FILE}`;
    await fileHelper.exactWriteFile(path, gcode);
    const file = await fileHelper.calculateMd5(`${appDataPath}/${path}`);
    const { connection } = this;
    await whileAwake(() => sendFile(this.contexts, connection, { path, name: FRAME_FILE }));
    // Whoever has gone to another machine meanwhile would neither see it move nor find a way to stop it, and whoever has
    // seen it fail, since the connection was lost for a moment, doesn't expect it to.
    const hasLeft = () => !this.isActive || this.machine !== connection;
    if (hasLeft()) return;
    // Somebody at another computer may have pressed at the same moment. Both would take the way that is shown for their
    // own, and end it to burn, with the other's hand in the machine.
    this.follow(await connection.status());
    insistOnRoom();
    if (hasLeft()) return;
    this.framesForPage = true;
    let mayFrame = true;
    try {
      await this.steer('frame', { file }, () => connection.command('frame', quote(file)));
      // What the machine did for somebody else has ended before that.
      this.framesForPage ||= this.isFraming;
    } catch (error) {
      // Then it shows the way of whoever was quicker, if any.
      if (String(error).includes(REFUSES)) mayFrame = this.framesForPage = false;
      throw error;
    } finally {
      // Also when nobody knows whether it has begun.
      if (mayFrame && !this.isActive) await this.steer('stop');
    }
  }

  override async stopWalkBorder(): Promise<void> {
    await this.steer('stop');
  }
  protected async endOwnFraming(): Promise<void> {
    if (!this.framesForPage || !this.isFraming) return;
    try {
      await this.steer('stop');
      // The last report may be older than that.
      this.follow(await this.connection.status());
    } catch (error) {
      console.warn('=> end of framing', error);
    }
  }

  protected override follow(report: MachineStatus): void {
    const wasFraming = this.isFraming;
    super.follow(report);
    if (wasFraming && !this.isFraming) this.framesForPage = false;
  }
  override onDisconnect(error?: unknown): void {
    if (this.connected) this.framesForPage &&= this.isFraming;
    super.onDisconnect(error);
  }
  override onInactivate(): void {
    super.onInactivate();
    if (this.connected) void this.endOwnFraming();
    // Lost while it framed, it would go on once it is back, and nobody would see it here.
    else if (this.framesForPage) void this.steer('stop').catch(error => console.warn('=> end of framing', error));
  }

  /** A head that shows the way round a job couldn't be stopped any more. */
  async updateFirmware(...how: Parameters<FirmwareUpdates['install']>): Promise<void> {
    if (this.isFraming) await this.steer('stop');
    await this.firmwareUpdates.install(...how);
  }
}
