import { FRAME_FILE, quote } from '@/protocol/machine-commands';
import { REFUSES } from '@/protocol/machine-orders';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { whileAwake } from '@/protocol/while-awake';
import type { MachineExtension } from './machine-extension';
import { sendFile } from './sending';

const FRAMING: string[] = [PROCESSING_EVENT.FRAME_READY, PROCESSING_EVENT.FRAME_WORKING];

/** The way round a job, which the machine shows for whoever asks: this page, or somebody at another computer. */
export class Framing {
  /** What this page has begun makes room for what it begins next. */
  private isOwn = false;

  constructor(private readonly machine: MachineExtension) {}

  get isShown(): boolean {
    const { connected, deviceInfo } = this.machine;
    return connected && FRAMING.includes(deviceInfo.currentStatus);
  }

  /** The `manifest` describes the job. */
  async start(gcode: string, manifest: string): Promise<void> {
    const { machine } = this;
    await this.endOwn();
    this.insistOnRoom();
    machine.insistOnPlace(await machine.bed.readMeasured(manifest));
    const { path, digest } = await this.write(gcode);
    const { connection } = machine;
    await whileAwake(() => sendFile(machine.contexts, connection, { path, name: FRAME_FILE }));
    // Whoever has gone to another machine meanwhile would neither see it move nor find a way to stop it, and whoever has
    // seen it fail, since the connection was lost for a moment, doesn't expect it to.
    const hasLeft = () => !machine.isActive || machine.lastConnection !== connection;
    if (hasLeft()) return;
    // Somebody at another computer may have pressed at the same moment. Both would take the way that is shown for their
    // own, and end it to burn, with the other's hand in the machine.
    machine.follow(await connection.status());
    this.insistOnRoom();
    if (!hasLeft()) await this.begin(digest);
  }

  private insistOnRoom(): void {
    const reason = this.machine.whyBusy();
    if (reason) this.machine.refuse(reason);
  }

  private async write(gcode: string): Promise<{ path: string; digest: string }> {
    const { contexts, taskManager } = this.machine;
    const { fileHelper, appDataPath } = contexts.deviceContext;
    const path = `${taskManager.tempTask.gcodeRoot}${FRAME_FILE}`;
    await fileHelper.exactWriteFile(path, gcode);
    return { path, digest: await fileHelper.calculateMd5(`${appDataPath}/${path}`) };
  }

  private async begin(file: string): Promise<void> {
    const { machine } = this;
    const { connection } = machine;
    const stopUnseen = async () => {
      if (!machine.isActive) await this.stop();
    };
    this.isOwn = true;
    try {
      await machine.steer('frame', { file }, () => connection.command('frame', quote(file)));
      // What the machine did for somebody else has ended before that.
      this.isOwn ||= this.isShown;
    } catch (error) {
      // Then it shows the way of whoever was quicker, if any. Else nobody knows whether it has begun.
      if (String(error).includes(REFUSES)) this.isOwn = false;
      else await stopUnseen();
      throw error;
    }
    await stopUnseen();
  }

  async stop(): Promise<void> {
    await this.machine.steer('stop');
  }

  async endOwn(): Promise<void> {
    if (!this.isOwn || !this.isShown) return;
    try {
      await this.stop();
      // The last report may be older than that.
      this.machine.follow(await this.machine.connection.status());
    } catch (error) {
      console.warn('=> end of framing', error);
    }
  }

  /** The machine was heard to end it. */
  noteEnd(): void {
    this.isOwn = false;
  }
  /** The connection is about to be lost. */
  noteLoss(): void {
    this.isOwn &&= this.isShown;
  }

  /** The project has another machine now. */
  leave(): void {
    if (this.machine.connected) void this.endOwn();
    // Lost while it framed, it would go on once it is back, and nobody would see it here.
    else if (this.isOwn) void this.stop().catch(error => console.warn('=> end of framing', error));
  }
}
