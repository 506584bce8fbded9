import type { HxApi } from '@/bridge/types';

type PageGlobals = Partial<Pick<Window, 'HxApi' | 'kvq' | '$rpcClient'>>;

/** What the bridge's script left in the page: nothing in a plain browser. */
export const pageGlobals = globalThis as unknown as PageGlobals;

export const getBridge = (): HxApi | undefined => pageGlobals.HxApi;
