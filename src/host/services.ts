import type { AppManager } from './app-manager';
import { registerComputations } from './compute';
import { registerDevices } from './devices';
import { registerFiles } from './files';
import { registerOnlineServices } from './online';
import { watchForLostProcesses } from './reporting/lost-processes';
import { registerTaskList } from './tasks';
import { registerUpdates } from './updates';

/** A service registers its channels on `app.ipc` and may give a disposer, which runs at quit. */
export type HostService = (app: AppManager) => void | (() => unknown);

/** What the host offers to pages, in the order in which it is wired and disposed. */
export const services: HostService[] = [
  registerFiles,
  registerComputations,
  registerDevices,
  registerOnlineServices,
  registerTaskList,
  registerUpdates,
  watchForLostProcesses,
];
