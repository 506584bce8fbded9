import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { DeviceApiEntry, DeviceApis, DeviceService, MachineHandle } from '@/bridge/device-types';
import { BaseExtension } from '@/devices/extension/base-extension';
import type { DeviceInfo, Values } from '@/project/device-extension';
import type { JobTask } from '@/platform/tasks/job-task';
import { HAS_JOB, jobStatus, secondsDone, timeShare } from '@/protocol/machine-orders';
import { CONNECT_TYPE, PROCESSING_EVENT } from '@/protocol/processing';
import type { TaskRecord } from '@/protocol/tasks';
import { COMMAND, type MachineStatus } from '@/protocol/machine-commands';
import { commandEntries, MachineConnection, orders } from './connection';
import { findFirmware, installFirmware, type OfferedFirmware } from './firmware';
import { tellFinishedJob } from './job-notice';
import { JOB_STATES, RowJobs } from './row-jobs';
import { isNetworkMachine } from './sending';

/** A job that hasn't ended, as far as was heard. */
const AT_WORK: string[] = [PROCESSING_EVENT.START_PROCESS, PROCESSING_EVENT.PAUSE_PROCESS, PROCESSING_EVENT.DISCONNECT];

/** A machine that understands our commands, as long as it is connected: what it is and does, and who hears of that. */
export class ConnectedMachine extends BaseExtension {
  override readonly version = EXTENSION_VERSION;
  protected machine?: MachineConnection;
  protected readonly orders = orders;
  /** In the mode that makes a piece of each row. */
  readonly rowJobs = new RowJobs(this.contexts);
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
      unfinishedUpdate: null,
    });
    this.reactiveData.unfinishedUpdate = undefined;
    // Another project may have renamed it since it was asked, and its record just took the old name.
    const newName = await this.machine!.ask('name').catch(() => name);
    if (newName && newName !== name) {
      this.deviceInfo = { name: newName };
      await this.remember({ name: newName });
    }
    // A job may run that another page has started, or this one before it was loaded again.
    const report = await this.askStatus();
    if (!(await this.resumeJob(report))) return this.follow(report);
    // Somebody may have paused it meanwhile.
    const now = await this.askStatus();
    this.follow(now);
  }

  /** What the machine has told by itself since it was asked. */
  private newerStatus: MachineStatus | undefined;

  /** Each change is told once: an answer that comes after it must not take it back. */
  protected async askStatus(): Promise<MachineStatus> {
    this.newerStatus = undefined;
    // While a page begins, an answer may come too late; without it a running job would seem to have gone.
    const answer = await this.machine!.ask('status').catch(() => this.machine!.ask('status'));
    return this.newerStatus ?? (JSON.parse(answer) as MachineStatus);
  }

  /** The list of jobs hears from the page that began a job, also when that page was loaded anew. Whether it was. */
  protected async resumeJob({ status, taskId }: MachineStatus): Promise<boolean> {
    if (!JOB_STATES.includes(status) || !taskId || taskId === this.currentTask) return false;
    const { projectId, processingStore, utils } = this.contexts.appContext;
    const before = this.currentTask;
    const jobs: Values[] = await utils.taskManager.readTaskList();
    const own = jobs.find(job => job.id === taskId && job.projectId === projectId);
    // Meanwhile the next one may be on its way.
    if (!own || !processingStore || this.currentTask !== before) return false;
    const { totalTime = -1, pace = [] } = own;
    this.pace = pace;
    utils.taskManager.resumeTask(this.deviceInfo.snCode, taskId);
    this.showJob(taskId);
    processingStore.addState(this.instanceId);
    const record = processingStore.data[this.instanceId];
    // A job that is being prepared has its own estimate there.
    if (record.totalTime < 0) record.totalTime = totalTime;
    Object.assign(record, { taskId, hasGenerateTotalTime: totalTime });
    this.hasUploadGcode = true;
    return true;
  }

  /** The page follows this one from now on. */
  protected showJob(_id: string): void {}

  /** Whether the project is worked on for this machine. */
  protected isActive = false;

  override onActive(): void {
    // One that comes back finds its canvases as it left them.
    if (!this.isActive) this.showArea();
    this.isActive = true;
    // It went on while nobody could hear it.
    if (this.isInProcessing) void this.contexts.appContext.correctTime(this);
    if (this.connected) void this.contexts.appContext.showGuideFromDevice();
    else void this.offerUpdateAgain();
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
  private async remember(fields: Values): Promise<void> {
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

  findFirmware(): Promise<OfferedFirmware | undefined> {
    const { unfinishedUpdate } = this.reactiveData;
    return findFirmware(this.contexts, this.id, unfinishedUpdate ? '0.0.0' : this.deviceInfo.version);
  }

  override async checkFirmwareShouldUpdate(): Promise<{ shouldUpdate: boolean }> {
    return { shouldUpdate: (await this.findFirmware()) !== undefined };
  }

  /**
   * The machine starts anew with it; the connection comes back by itself. A machine that an interrupted update has left
   * without firmware can't be connected: it is found by its port.
   */
  async updateFirmware(
    image: Uint8Array,
    onProgress: (fraction: number) => void,
    way = this.connection.handle.connectIdentity,
  ): Promise<void> {
    if (this.isInProcessing) throw new Error(HAS_JOB);
    const { reactiveData, contexts } = this;
    reactiveData.isUpdatingFirmware = true;
    try {
      if (!isNetworkMachine(way)) await this.noteUpdate(way);
      await installFirmware(contexts, way, { image, modelId: this.id, onProgress });
      await this.remember({ unfinishedUpdate: null });
      reactiveData.unfinishedUpdate = undefined;
    } finally {
      reactiveData.isUpdatingFirmware = false;
    }
    if (!this.connected) contexts.appContext.tryToConnectExt('firmware');
  }

  /** Until it is done, whatever comes between leaves the machine without firmware. */
  private async noteUpdate(port: string): Promise<void> {
    const { projectId } = this.contexts.appContext;
    const connectList = this.getConnectList({ id: port, type: CONNECT_TYPE.SERIAL });
    await this.updateUsedDevice({ connectList, unfinishedUpdate: { port, projectId } });
    this.reactiveData.unfinishedUpdate = port;
  }

  /** Nothing but another update brings back a machine whose last one was interrupted. */
  private async offerUpdateAgain(): Promise<void> {
    const { appContext, deviceContext } = this.contexts;
    const used = await appContext.indexedDBWrapper.get(this.usedInstanceId);
    if (!used?.unfinishedUpdate) return;
    const { port, projectId } = used.unfinishedUpdate as { port: string; projectId: string };
    const tab = await deviceContext.postMessageToMain(deviceContext.commonEventNames.GetTabInfo, { id: projectId });
    // Another project may be about it at this moment.
    if (tab?.status === 'isProcessing' || this.connected || !this.isActive) return;
    Object.assign(this.reactiveData, { unfinishedUpdate: port, firmwareVisible: true });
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

  protected get connection(): MachineConnection {
    if (!this.machine || this.isLost) throw new Error('The machine is not connected.');
    return this.machine;
  }

  // ---- following

  override deviceCmdParsing(message: string | Uint8Array): void {
    // Another machine may have been plugged in where this one was.
    if (!this.connected) return;
    if (typeof message !== 'string' || !message.startsWith(`${COMMAND.status} {`)) return;
    try {
      this.newerStatus = JSON.parse(message.slice(COMMAND.status.length)) as MachineStatus;
      this.hear(this.newerStatus);
    } catch {
      // A line that was cut off on its way; the next one comes within a second.
    }
  }

  /** What the machine tells by itself. */
  protected hear(report: MachineStatus): void {
    this.follow(report);
  }

  /** Of the job that was sent last. */
  protected pace: number[] = [];
  /** Seconds of its job that the machine has behind it. */
  private done = 0;

  async correctionProcessingTime(): Promise<{ time: number }> {
    return { time: this.done };
  }

  /** The job's clock goes as fast as the machine. */
  private followClock(report: MachineStatus): void {
    const { processingStore } = this.contexts.appContext;
    const { hasGenerateTotalTime: estimate = -1, timer } = processingStore?.data[this.instanceId] ?? {};
    const isCountdown = estimate > 0 && processingStore?.getCountTime(this);
    // None at all would say that nothing is known.
    this.done = Math.max(0.001, isCountdown ? secondsDone(report, estimate, this.pace) : report.time);
    timer?.setStart(estimate, this.done);
  }

  /** The host has read it: an alarm in the middle of a job comes as a pause. */
  protected follow(report: MachineStatus): void {
    const { currentStatus, taskId: known } = this.deviceInfo;
    const { progress, taskId } = report;
    // Ours has ended unheard, and somebody else's has its place.
    if (JOB_STATES.includes(report.status) && taskId && taskId !== this.currentTask) this.hasUploadGcode = false;
    // A machine that was switched off meanwhile knows of no job any more.
    const isKnown = !taskId || taskId === known;
    const hasBegun = this.hasUploadGcode && isKnown && AT_WORK.includes(currentStatus);
    const status = hasBegun ? jobStatus(report) : report.status;
    const isJob = JOB_STATES.includes(status);
    const isOwnJob = hasBegun || (isJob && taskId === this.currentTask);
    if (isOwnJob) this.followClock({ ...report, status: status as MachineStatus['status'] });
    this.reactiveData.isInProcessing = isJob;
    this.rowJobs.follow(isJob ? taskId || known || '' : '');
    if (isJob || status === PROCESSING_EVENT.FINISH_PROCESS)
      this.reactiveData.processing.processingPercent = isOwnJob ? timeShare(progress, this.pace) : progress;
    if (currentStatus === status && (!taskId || known === taskId)) return;
    if (status === PROCESSING_EVENT.FINISH_PROCESS) this.rowJobs.finish(taskId || known || '');
    // The job's screens ask when they close.
    else if (!isJob && !this.reactiveData.processing.visible) void this.rowJobs.refresh();
    const isOursAtWork = Boolean(taskId) && taskId === this.currentTask && AT_WORK.includes(status);
    if (isOursAtWork) this.keepEstimate();
    this.deviceInfo = { currentStatus: status as PROCESSING_EVENT, ...(taskId && { taskId }) };
    // Our last job may have been over, and go on by the machine's own button.
    if (isOursAtWork) this.hasUploadGcode = true;
  }

  /** The screens forget a job when they are left after its end, or after its machine was lost. */
  private keepEstimate(): void {
    const record = this.contexts.appContext.processingStore?.data[this.instanceId];
    const { currentTask: taskId } = this;
    if (!record || (this.hasUploadGcode && record.taskId === taskId && record.hasGenerateTotalTime > 0)) return;
    Object.assign(record, { taskId, hasGenerateTotalTime: Math.round(this.pace.at(-1) ?? -1) });
  }

  // ---- the list of jobs

  protected get currentTask(): string {
    return this.taskManager.getTask(this.deviceInfo.snCode).id;
  }

  /** What lists of jobs show of it. */
  protected describe(task: JobTask): TaskRecord {
    const { projectId, projectName, projectStore, processingStore } = this.contexts.appContext;
    // Another machine may be the current one by now.
    const { hasGenerateTotalTime: totalTime = 0 } = processingStore?.data[this.instanceId] ?? {};
    return {
      id: task.id,
      projectId,
      extInstanceId: this.instanceId,
      deviceName: this.deviceInfo.name,
      fileName: projectName,
      filePath: projectStore?.path ?? '',
      totalTime,
      manualSet: false,
      imgUrl: task.previewPath,
      imgThumbUrl: task.previewPath,
      pace: this.pace,
    };
  }

  /** Only what the job is: what becomes of it, the host tells. */
  override async generateProcessingTask(): Promise<void> {
    const { commonEventNames, postMessageToMain } = this.contexts.deviceContext;
    const { snCode, taskId } = this.deviceInfo;
    const task = this.taskManager.getTask(snCode);
    // Another project's job bears that project's name and picture.
    if (task.id && (!taskId || taskId === task.id))
      await postMessageToMain(commonEventNames.GetProcessTaskInfo, this.describe(task));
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
