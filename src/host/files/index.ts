import { CANCEL_DOWNLOAD, HOST_OPERATION, HOST_OPERATION_SYNC, type HostOperations } from '@/protocol/file-requests';
import type { AppManager } from '../app-manager';
import type { RequestContext } from '../request-server';
import { cancelTransfer } from './transfers';
import { ensureInstallationId } from './installation-id';
import { cancelOfOthers, isForOthers, letOthersDo } from './user-files';

/** Files, images, transfers and system facts for pages. */
export const registerFiles = ({ ipc, pageStorage }: Pick<AppManager, 'ipc' | 'pageStorage'>): void => {
  ensureInstallationId(pageStorage);

  // The libraries behind the operations are loaded with the first request, not with the host.
  const run = async (context: RequestContext, name: keyof HostOperations, args: unknown[], isStanding = false) => {
    if (isForOthers(name, args)) return letOthersDo(context, name, args, { isStanding });
    const operations = (await import('./operations')).operationsFor(context);
    if (!Object.hasOwn(operations, name)) throw new Error(`The host has no operation "${name}".`);
    return (operations[name] as (...args: unknown[]) => unknown)(...args);
  };
  ipc.injectIPCHandler({ [HOST_OPERATION]: (context, name, ...args) => run(context, name, args) });
  ipc.injectSyncIPCHandler({ [HOST_OPERATION_SYNC]: (context, name, ...args) => run(context, name, args, true) });
  ipc.injectIPCHandler({
    [CANCEL_DOWNLOAD]: async (_, id) => {
      // A transfer that was asked for just before begins only when this is there.
      await import('./operations');
      cancelTransfer(id);
      cancelOfOthers(id);
    },
  });
};
