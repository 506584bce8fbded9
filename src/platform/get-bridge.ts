import type { HxApi, NativeModule, RpcClient } from '@/bridge/types';

/** What the bridge's script left in the page: nothing in a plain browser. */
export const pageGlobals = globalThis as { HxApi?: HxApi; kvq?: NativeModule; $rpcClient?: RpcClient };

export const getBridge = (): HxApi | undefined => pageGlobals.HxApi;
