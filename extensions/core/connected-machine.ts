import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { DeviceApiEntry, DeviceApis, DeviceService, MachineHandle } from '@/bridge/device-types';
import { BaseExtension } from '@/devices/extension/base-extension';
import type { DeviceInfo, Values } from '@/project/device-extension';
import { jobStatus, readReport } from '@/protocol/machine-orders';
import { CONNECT_TYPE, PROCESSING_EVENT } from '@/protocol/processing';
import { COMMAND, type MachineStatus } from '@/protocol/machine-commands';
import { commandEntries, MachineConnection, orders } from './connection';
import { FirmwareUpdates } from './firmware-updates';
import { tellFinishedJob } from './job-notice';
import { type Job, Jobs } from './jobs';
import { JOB_STATES, RowJobs } from './row-jobs';
import { isNetworkMachine, type JobSending } from './sending';
import { Bed } from './surface/bed';

/** A job that hasn't ended, as far as was heard. */
const AT_WORK: string[] = [PROCESSING_EVENT.START_PROCESS, PROCESSING_EVENT.PAUSE_PROCESS, PROCESSING_EVENT.DISCONNECT];

/** A machine that understands our commands, as long as it is connected: what it is and does, and who hears of that. */
export class ConnectedMachine extends BaseExtension {
  override readonly version = EXTENSION_VERSION;
  protected machine?: MachineConnection;
  protected readonly orders = orders;
  /** In the mode that makes a piece of each row. */
  readonly rowJobs = new RowJobs(this.contexts);
  readonly bed = new Bed(this.contexts, () => this.deviceInfo.snCode);
  readonly firmwareUpdates = new FirmwareUpdates(this);
  private isLost = false;

  // ---- connecting

  override getProtocolConfig(): DeviceApiEntry[] {
    return commandEntries;
  }

  override updateVersionMatchConfig() {
    return { heartbeat: true, wifiStrength: true, wifiSetLimit: true };
  }

  get isDangerousMaterial(): boolean {
    return this.contexts.appContext.isDangerousMaterial;
  }

  override get apis(): DeviceApis {
    return this.machine?.named ?? {};
  }

  override async init(connection: MachineHandle, type: CONNECT_TYPE): Promise<Partial<DeviceInfo>> {
    await super.init(connection, type);
    this.machine = new MachineConnection(connection);
    const { snCode, power, name, version } = await this.machine.facts();
    return { snCode, power, name, version };
  }

  override async onConnected(): Promise<void> {
    this.isLost = false;
    this.connected = true;
    const { extId, snCode, productID, power, name, version, type, connectIdentity } = this.deviceInfo;
    // From now on its brakes are offered, and whatever follows may wait for lost answers.
    const { entrust } = this.contexts.deviceContext.deviceService as Partial<DeviceService>;
    await entrust?.(connectIdentity, { ...this.orders, machine: this.usedInstanceId });
    const table = this.contexts.appContext.indexedDBWrapper;
    const used = await table.get(this.usedInstanceId).catch(notKept);
    const shouldShowGuide = used?.shouldShowGuide ?? true;
    // Another project may have reached it by ways that this one doesn't know.
    if (used?.connectList) this.deviceInfo = { connectList: used.connectList };
    const connectList = this.getConnectList({ id: connectIdentity, type });
    this.deviceInfo = { connectList, shouldShowGuide };
    await this.remember({
      extId,
      snCode,
      productID,
      power,
      name,
      version,
      type,
      connectIdentity,
      connectList,
      machineType: this.machineType,
      shouldShowGuide,
    });
    await this.firmwareUpdates.forget();
    // Another project may have renamed it since it was asked, and its record just took the old name.
    const newName = await this.machine!.ask('name').catch(() => name);
    if (newName && newName !== name) {
      this.deviceInfo = { name: newName };
      await this.remember({ name: newName });
    }
    // A job may run that another page has started, or this one before it was loaded again.
    const report = await this.askStatus();
    // It may have been paused meanwhile.
    this.follow((await this.findJob(report)) ? await this.askStatus() : report);
    await this.bed.ask(this.connection);
  }

  /** What the machine has told by itself since it was asked. */
  private newerStatus: MachineStatus | undefined;

  /** Each change is told once: an answer that comes after it must not take it back. */
  protected async askStatus(): Promise<MachineStatus> {
    this.newerStatus = undefined;
    // While a page begins, an answer may come too late; without it a running job would seem to have gone.
    const answer = this.machine!.ask('status').catch(() => this.machine!.ask('status'));
    const told = await answer.catch((error: unknown) => {
      if (!this.newerStatus) throw error;
    });
    return this.newerStatus ?? (JSON.parse(told!) as MachineStatus);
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

  override async updateUsedDevice(fields: Values): Promise<void> {
    const updateTime = Date.now();
    await this.contexts.appContext.indexedDBWrapper.add({ instanceId: this.usedInstanceId, ...fields, updateTime });
  }

  /** A full disk takes no note. That keeps nobody from a machine, least of all from one that works. */
  async remember(fields: Values): Promise<void> {
    await this.updateUsedDevice(fields).catch(notKept);
  }

  override async initDeviceInfo(): Promise<void> {
    if (!this.machine || !this.connected) return;
    const { name, version } = await this.machine.facts();
    const wifiAddress = await this.machine.ask('address').catch(() => '');
    const { connectIdentity } = this.deviceInfo;
    // One that is reached over the network is in a network, whatever its Wi-Fi says.
    const otherAddress = isNetworkMachine(connectIdentity) ? connectIdentity : '';
    this.deviceInfo = { name, version, ip: wifiAddress.replace('0.0.0.0', '') || otherAddress };
  }

  override async onPageActive(needInitDeviceInfo?: boolean): Promise<void> {
    if (needInitDeviceInfo) await this.initDeviceInfo();
  }

  override onDisconnect(error?: unknown): void {
    if (!this.connected) return;
    this.isLost = true;
    super.onDisconnect(error);
    this.deviceInfo = { currentStatus: PROCESSING_EVENT.DISCONNECT };
  }

  override async checkFirmwareShouldUpdate(): Promise<{ shouldUpdate: boolean }> {
    return { shouldUpdate: (await this.firmwareUpdates.find()) !== undefined };
  }

  /** What no machine can show or store. */
  checkCharValidity(name: string | undefined, messageKey: string): void {
    if (name && /["\r\n]/.test(name))
      this.contexts.appContext.showMessage({
        contentI18nKey: messageKey,
        type: 'warning',
        instanceId: this.instanceId,
      });
  }

  get connection(): MachineConnection {
    if (!this.machine || this.isLost) throw new Error('The machine is not connected.');
    return this.machine;
  }

  // ---- following

  override deviceCmdParsing(message: string | Uint8Array): void {
    // Another machine may have been plugged in where this one was.
    if (!this.connected) return;
    if (typeof message !== 'string' || !message.startsWith(`${COMMAND.status} {`)) return;
    const report = readReport(message.slice(COMMAND.status.length)) as MachineStatus | undefined;
    if (!report) return;
    this.newerStatus = report;
    if (!this.isOfJobBefore(report)) this.follow(report);
  }

  /** Of a machine that is told to begin, and still says how it has rested since the job before. */
  private isOfJobBefore({ status, taskId }: MachineStatus): boolean {
    const { currentStatus, taskId: own } = this.deviceInfo;
    const isReady = this.sending?.isAside === false && currentStatus === PROCESSING_EVENT.BEFORE_START;
    return isReady && taskId !== own && !JOB_STATES.includes(status);
  }

  readonly jobs = new Jobs(this, job => this.onJobShown(job));
  /** The screens show this one from now on. */
  protected onJobShown(_job: Job): void {}
  protected get currentTask(): string {
    return this.jobs.currentId;
  }
  async correctionProcessingTime(): Promise<{ time: number }> {
    return { time: this.jobs.done };
  }

  /** What can still be called off. */
  protected sending?: JobSending;
  /** A job that was looked up in the list of jobs. */
  private lookedUp = '';
  /** The machine may have begun with another job of ours, as its own button or a printer's queue wants. */
  private takeUp(report: MachineStatus): void {
    const { status, taskId } = report;
    const job = this.jobs.get(taskId);
    if (!JOB_STATES.includes(status)) this.lookedUp = '';
    else if ((this.sending && !this.sending.isAside) || !taskId || taskId === this.currentTask) return;
    else if (job) this.jobs.show(job);
    else if (taskId !== this.lookedUp) {
      this.lookedUp = taskId;
      this.findAgain(report).catch(error => console.warn('=> job of an earlier page', error));
    }
  }
  private async findAgain(report: MachineStatus): Promise<void> {
    if (this.connected && (await this.findJob(report))) this.follow(await this.askStatus());
  }
  private async findJob({ status, taskId }: MachineStatus): Promise<boolean> {
    return JOB_STATES.includes(status) && taskId !== '' && taskId !== this.currentTask && this.jobs.find(taskId);
  }

  /** The host has read it: an alarm in the middle of a job comes as a pause. */
  protected follow(report: MachineStatus): void {
    const { currentTask: before } = this;
    this.takeUp(report);
    this.bed.follow(report);
    const { currentStatus, taskId: known } = this.deviceInfo;
    const { progress, taskId } = report;
    // Ours has ended unheard, and another one has its place.
    if (JOB_STATES.includes(report.status) && taskId && taskId !== before) this.hasUploadGcode = false;
    // A machine that was switched off meanwhile knows of no job any more.
    const isKnown = !taskId || taskId === known;
    const hasBegun = this.hasUploadGcode && isKnown && AT_WORK.includes(currentStatus);
    const status = hasBegun ? jobStatus(report) : report.status;
    const isJob = JOB_STATES.includes(status);
    const isOwnJob = hasBegun || (isJob && taskId === this.currentTask);
    const share = isOwnJob ? this.jobs.follow({ ...report, status: status as MachineStatus['status'] }) : progress;
    this.reactiveData.isInProcessing = isJob;
    this.rowJobs.follow(isJob ? taskId || known || '' : '');
    if (isJob || status === PROCESSING_EVENT.FINISH_PROCESS) this.reactiveData.processing.processingPercent = share;
    if (currentStatus === status && (!taskId || known === taskId)) return;
    if (status === PROCESSING_EVENT.FINISH_PROCESS) this.rowJobs.finish(taskId || known || '');
    // The job's screens ask when they close.
    else if (!isJob && !this.reactiveData.processing.visible) void this.rowJobs.refresh();
    const isOursAtWork = Boolean(taskId) && taskId === this.currentTask && AT_WORK.includes(status);
    if (isOursAtWork) this.jobs.keepEstimate();
    this.deviceInfo = { currentStatus: status as PROCESSING_EVENT, ...(taskId && { taskId }) };
    // Our last job may have been over, and go on by the machine's own button.
    if (isOursAtWork) this.hasUploadGcode = true;
  }

  /** Only what the job is: what becomes of it, the host tells. */
  override async generateProcessingTask(): Promise<void> {
    const { commonEventNames, postMessageToMain } = this.contexts.deviceContext;
    const { current } = this.jobs;
    const { taskId } = this.deviceInfo;
    // Another project's job bears that project's name and picture.
    if (current && (!taskId || taskId === current.task.id))
      await postMessageToMain(commonEventNames.GetProcessTaskInfo, this.jobs.describe(current));
  }

  override pushProcessingStatusToMessageCenter(status: PROCESSING_EVENT): void {
    if (status === PROCESSING_EVENT.FINISH_PROCESS)
      void tellFinishedJob(this, this.contexts).catch(error => console.warn('=> finished job', error));
  }

  protected warn(contentI18nKey: string): void {
    this.contexts.appContext.showMessage({ contentI18nKey, type: 'warning', instanceId: this.instanceId });
  }
}

const notKept = (error: unknown) => void console.warn('=> used machine', error);
