import { rpcClient } from '@/platform/bridge';
import { logger } from '@/platform/logger';
import { DeviceChannel } from '@/protocol/device-channels';
import type { DiscoveryRequest } from '@/protocol/machine-requests';

export interface DiscoverOptions extends Omit<DiscoveryRequest, 'eventKey'> {
  /** Called for every machine found. */
  receive?: (report: any) => void;
}

/** Looks for machines until the host is done. Never rejects. */
export async function discover({ receive, ...options }: DiscoverOptions): Promise<unknown[] | undefined> {
  let eventKey = `discover_${Date.now()}`;
  while (running.has(eventKey)) eventKey += '_';
  running.add(eventKey);
  const hear = (_: unknown, report: unknown) => {
    logger.info('=> handleDiscover', eventKey, report);
    receive?.(report);
  };
  try {
    rpcClient.on(eventKey, hear);
    logger.info('=> start discover', eventKey, options);
    return await rpcClient.invoke('discover', { ...options, eventKey });
  } catch (error) {
    logger.error('=> discover error', error);
    return undefined;
  } finally {
    running.delete(eventKey);
    rpcClient?.off(eventKey, hear);
  }
}

const running = new Set<string>();

export async function stopDiscovery(): Promise<void> {
  try {
    await rpcClient.invoke(DeviceChannel.STOP_DISCOVERY);
  } catch (error) {
    logger.error('=> stop discovery error', error);
  }
}
