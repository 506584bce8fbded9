import type { PortCall } from '@/protocol/machine-requests';
import type { RequestContext } from '../../request-server';
import type { PortApis, SerialDeviceManager } from './serial-device-manager';

/** Runs the operation of a port that a page names. */
export function callPort(serial: SerialDeviceManager, event: RequestContext, call: PortCall): unknown {
  const { connectIdentity, apiName, params } = call;
  const record = typeof params === 'object' && !Array.isArray(params) ? { ...params } : {};
  // New firmware needs no connection, and ends one that is there.
  if (apiName === 'updateFirmware') return serial.updateFirmware({ ...record, connectIdentity });
  if (apiName === 'updateFirmwareByUsb') return serial.updateFirmwareByUsb({ connectIdentity });
  const apis = serial.getById(connectIdentity)?.apis;
  const operation = apis && Object.hasOwn(apis, apiName) ? apis[apiName as keyof PortApis] : undefined;
  if (typeof operation !== 'function') throw new Error(`=> apiName: ${apiName}`);
  const run = operation as (...args: unknown[]) => unknown;
  return Array.isArray(params) ? run(...params) : run({ ...record, event });
}
