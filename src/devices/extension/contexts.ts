import type { DeviceExtension } from '@/project/device-extension';
import type { PlatForm } from '@/protocol/processing';
import type { AppContext } from './app-context';
import type { DeviceContext } from './device-context';

/** What every extension is built with; its members are the application's to give. */
export interface Contexts {
  appContext: AppContext;
  deviceContext: DeviceContext;
}

/** What the entry module of a package exports as `Ext`. */
export type ExtensionClass = new (contexts: Contexts, platform: PlatForm) => DeviceExtension;
