/*
 * Reads the stored machines and gives the client their serial numbers and product ids, provided at
 * least one is new to it. A failure is logged and not passed on, so callers needn't catch it.
 */
import { difference } from 'lodash-es';
import { logger } from '@/platform/logger';
import { ExtIndexDBWrapper } from '@/devices/used-devices';
import type { MessageClient } from './client/message-client';

/** Wants the messages of all machines that the user has connected. */
export async function followMachines(client: MessageClient): Promise<void> {
  try {
    const known = (await ExtIndexDBWrapper.getInstance().getAllData()).filter(({ snCode }) => snCode);
    const deviceSnCode = known.map(({ snCode }) => snCode!);
    const devices = known.flatMap(({ productID }) => productID || []);
    // Compares in one direction only. With A stored and A and B at the client the sum is 0, and
    // nothing is sent.
    const isNew = difference(deviceSnCode, client.deviceSnCode).length + difference(devices, client.devices).length > 0;
    if (!isNew) return;
    logger.info('=> machines with messages', devices, deviceSnCode);
    client.setDeviceTopic({ devices, deviceSnCode });
  } catch (error) {
    logger.warn('=> machines with messages', error);
  }
}
