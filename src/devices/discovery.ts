import { rpcClient } from '@/platform/bridge';
import { logger } from '@/platform/logger';

export interface DiscoverOptions {
  type: 'usb' | 'localNet' | 'eth';
  /** Called for every machine found. */
  receive?: (report: any) => void;
  [key: string]: unknown;
}

/** Looks for machines until the host is done. Never rejects. */
export async function discover<Result = any>({ receive, ...options }: DiscoverOptions): Promise<Result | undefined> {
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
    return await rpcClient.invoke<Result>('discover', { ...options, eventKey });
  } catch (error) {
    logger.error('=> discover error', error);
    return undefined;
  } finally {
    running.delete(eventKey);
    rpcClient?.off(eventKey, hear);
  }
}

const running = new Set<string>();

export async function stopDiscovery<Result = any>(): Promise<Result | undefined> {
  try {
    return await rpcClient.invoke<Result>('STOP_DISCOVERY');
  } catch (error) {
    logger.error('=> stop discovery error', error);
    return undefined;
  }
}
