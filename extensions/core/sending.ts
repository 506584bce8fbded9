import type { SerialMachine } from '@/bridge/device-types';
import type { Contexts } from '@/devices/extension/contexts';
import type { JobTask } from '@/platform/tasks/job-task';
import { PATHS } from '@/protocol/machine-commands';
import { ERROR_MESSAGE } from '@/protocol/processing';
import type { MachineConnection } from './connection';

const PORT = 8080;

export interface Sending {
  /** Below the data folder. */
  path: string;
  /** Under which the machine keeps it. */
  name: string;
  onProgress?(fraction: number): void;
  /** Gets the function that stops the transfer. */
  onCancel?(cancel: () => void): void;
}

export const machineAddress = (ip: string): string => `http://${ip}:${PORT}`;

export const isNetworkMachine = (connectIdentity: string): boolean => /^\d+(\.\d+){3}$/.test(connectIdentity);

/** Brings a file to the machine, whatever connects it. */
export async function sendFile(
  { deviceContext }: Contexts,
  { handle }: MachineConnection,
  { path, name, onProgress, onCancel }: Sending,
): Promise<void> {
  if (!isNetworkMachine(handle.connectIdentity)) {
    await (handle as SerialMachine).uploadFile({ data: { gcode: path, name }, onProgress, onCancel });
    return;
  }
  const query = new URLSearchParams({ action: 'upload', name });
  const url = `${machineAddress(handle.connectIdentity)}${PATHS.upload}?${query}`;
  const answer = await deviceContext.uploadGcode({ url, path, onProgress, onCancel });
  const { code, msg } = answer?.data ?? {};
  if (code) throw new Error(msg ?? `The machine answers ${code}.`);
}

/** A file that arrived changed or in part must not be worked on. */
async function confirmJob(
  { deviceContext: { fileHelper, appDataPath } }: Contexts,
  machine: MachineConnection,
  path: string,
): Promise<void> {
  const [stored, md5] = await Promise.all([machine.storedJob(), fileHelper.calculateMd5(`${appDataPath}/${path}`)]);
  if (!stored || stored.md5.toLowerCase() !== String(md5).toLowerCase())
    throw new Error('The machine has got another file.');
}

/**
 * The way of one job to the machine. Whoever calls it off before the machine has been told to begin never sees it begin;
 * after that, the sender has to stop it.
 */
export class JobSending {
  /** By somebody. A lost connection ends its way alone: what the machine has begun by then goes on. */
  isCalledOff = false;
  /** The page goes on following the job that it had before. */
  readonly isAside: boolean;
  private isCancelled = false;
  private stop = () => {};
  private giveUp!: (reason: unknown) => void;
  private readonly cancelled = new Promise<never>((_, fail) => (this.giveUp = fail));

  constructor(
    private readonly contexts: Contexts,
    private readonly machine: MachineConnection,
    { isAside = false } = {},
  ) {
    this.isAside = isAside;
    this.cancelled.catch(() => {});
  }

  callOff(): void {
    this.isCalledOff = true;
    this.cancel();
  }

  cancel(): void {
    this.isCancelled = true;
    this.stop();
    this.giveUp(ERROR_MESSAGE.CANCEL);
  }

  /** Fails when it was called off. */
  insist(): void {
    if (this.isCancelled) throw ERROR_MESSAGE.CANCEL;
  }

  async send({ id, gcode }: Pick<JobTask, 'id' | 'gcode'>, onProgress?: Sending['onProgress']): Promise<void> {
    // What a cable hasn't begun to send can't be stopped there, and would keep the next job waiting for minutes.
    this.insist();
    const onCancel = (stop: () => void) => {
      this.stop = stop;
      if (this.isCancelled) stop();
    };
    const sent = sendFile(this.contexts, this.machine, {
      path: gcode,
      // Machines know jobs by their names: two with one name would get each other's orders.
      name: `${id || crypto.randomUUID()}.gcode`,
      onProgress,
      onCancel,
    });
    sent.catch(() => {});
    await Promise.race([sent, this.cancelled]);
    await Promise.race([confirmJob(this.contexts, this.machine, gcode), this.cancelled]);
  }
}
