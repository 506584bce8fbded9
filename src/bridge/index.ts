/** The first script of every view of ours: it gives the page its bridge before the page's own scripts run. */
import { IPC_SERVER, IPC_SERVER_SYNC } from '@/protocol/channels';
import { SERVICE_SETTINGS } from '@/protocol/services';
import { api } from './api';
import { debugging } from './debugging';
import { relayHostMessages } from './messages';
import { nativeModule } from './native-module';
import { environment, invokeAny, off, on, sendSync } from './transport';
import type { RpcClient } from './types';

const rpcClient: RpcClient = {
  invoke: (type, ...[payload]) => invokeAny(IPC_SERVER, { type, payload }),
  // Each page needs the settings before it shows anything, so it has them from the start: no question holds it up.
  sendSync: (type, ...[payload]) =>
    (type === SERVICE_SETTINGS ? environment.services : sendSync(IPC_SERVER_SYNC, { type, payload })) as never,
  on,
  off,
};

relayHostMessages();
Object.assign(window, { HxApi: api, $rpcClient: rpcClient, kvq: nativeModule, ...debugging });
