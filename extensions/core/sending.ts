import type { SerialMachine } from '@/bridge/device-types';
import type { Contexts } from '@/devices/extension/contexts';
import { PATHS } from '@/protocol/machine-commands';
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
export async function confirmJob(
  { deviceContext: { fileHelper, appDataPath } }: Contexts,
  machine: MachineConnection,
  path: string,
): Promise<void> {
  const [stored, md5] = await Promise.all([machine.storedJob(), fileHelper.calculateMd5(`${appDataPath}/${path}`)]);
  if (!stored || stored.md5.toLowerCase() !== String(md5).toLowerCase())
    throw new Error('The machine has got another file.');
}
