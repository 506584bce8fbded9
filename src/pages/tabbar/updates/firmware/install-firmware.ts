import { deviceService } from '@/platform/bridge';
import type { Board, Target } from './boards';

/** A file of the user's, or one that the service announces. */
export type Firmware = { path: string } | { url: string; md5: string };

/** Writes firmware into a board. The host keeps the port to itself meanwhile. */
export async function installFirmware(
  { usesBaud }: Target,
  board: Board,
  port: string,
  firmware: Firmware,
  baud: number,
): Promise<void> {
  const { serial } = deviceService;
  const firmwarePath = 'path' in firmware ? firmware.path : ((await serial.downloadFirmware(firmware)) as string);
  const { label: _, value: __, imgSrc: ___, baud: ownBaud, ...settings } = board;
  if (usesBaud) await serial.updateFirmware({ connectIdentity: port, baud, firmwarePath });
  else if (ownBaud) await serial.updateFirmware({ connectIdentity: port, baud: ownBaud, full: true, firmwarePath });
  else await serial.updateFirmware({ connectIdentity: port, port, useF0f7: true, ...settings, firmwarePath });
}
