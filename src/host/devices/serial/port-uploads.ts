import { DeviceChannel } from '@/protocol/device-channels';
import type { RequestContext } from '../../request-server';
import { F3F4FileTransfer, type UploadRequest } from './file-transfer';
import type { GcodeLineSender } from './line-sender';
import type { MachinePort } from './machine-port';

export interface PageUpload extends UploadRequest {
  /** The page that sends it. */
  event: RequestContext;
}

interface Upload {
  path: string;
  viewId: string;
  isCancelled: boolean;
  cancel(): void;
  ended?: Promise<unknown>;
}

const PROGRESS_STEP = 0.05;

/** Tells the page how far its upload is, from step to step. */
function progressFor(event: RequestContext, path: string): (fraction: number) => void {
  let told = 0;
  return fraction => {
    if (fraction - told <= PROGRESS_STEP && (fraction < 1 || told === 1)) return;
    told = fraction;
    event.send(DeviceChannel.UPDATE_GCODE_PROGRESS, fraction, path);
  };
}

/** Jobs and files on their way through the ports, one at a time through each. */
export class PortUploads {
  private readonly all = new Set<Upload>();

  isBusy(path: string): boolean {
    return this.through(path).length > 0;
  }

  /** Ends what a page sends to its machines, or through one port. */
  cancel(viewId: string, path?: string): void {
    for (const upload of this.all) if (upload.viewId === viewId && (!path || upload.path === path)) upload.cancel();
  }

  cancelAll(): void {
    for (const upload of this.all) upload.cancel();
  }

  async run(port: MachinePort, lines: GcodeLineSender, { event, ...request }: PageUpload): Promise<void> {
    const { path } = port;
    const before = this.through(path);
    if (before.some(upload => !upload.isCancelled)) throw new Error('The machine is being sent another job.');
    const transfer = request.type ? undefined : new F3F4FileTransfer(port);
    const upload: Upload = {
      path,
      viewId: event.viewId,
      isCancelled: false,
      cancel() {
        upload.isCancelled = true;
        if (transfer) transfer.cancel();
        else lines.close();
      },
    };
    const send = async () => {
      // One that was called off ends after the block that is on its way.
      await Promise.allSettled(before.map(({ ended }) => ended));
      if (upload.isCancelled) throw new Error('cancel upload');
      await (transfer ?? lines).uploadFile(request, progressFor(event, path));
    };
    this.all.add(upload);
    // A machine that has begun to work goes on without the page; a file that nobody waits for needn't arrive.
    if (transfer) event.onGone(() => upload.cancel());
    upload.ended = send().finally(() => this.all.delete(upload));
    await upload.ended;
  }

  private through(path: string): Upload[] {
    return [...this.all].filter(upload => upload.path === path);
  }
}
