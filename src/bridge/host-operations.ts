import {
  CANCEL_DOWNLOAD,
  HOST_OPERATION,
  HOST_OPERATION_SYNC,
  TRANSFER_PROGRESS,
  type HostOperations,
} from '@/protocol/file-requests';
import { invoke, off, on, post, sendSync, type HostListener } from './transport';

type Asynchronous = {
  [Name in keyof HostOperations]: (
    ...args: Parameters<HostOperations[Name]>
  ) => Promise<ReturnType<HostOperations[Name]>>;
};

const proxy = <T extends object>(call: (name: keyof HostOperations, args: unknown[]) => unknown) =>
  new Proxy({} as T, {
    get:
      (_, name) =>
      (...args: unknown[]) =>
        call(name as keyof HostOperations, args),
  });

/** The host's operations, by name. */
export const host = proxy<Asynchronous>((name, args) => invoke(HOST_OPERATION, name, ...args));

/** The same, while the page stands still: only where a member of the bridge must answer at once. */
export const hostNow = proxy<HostOperations>((name, args) => sendSync(HOST_OPERATION_SYNC, name, ...args));

/** Gives a transfer a ticket under which its progress comes in and it can be cancelled. */
export const withTicket = async <T>(
  run: (ticket: string) => Promise<T>,
  onProgress?: (loaded: number, total: number) => void,
  onCancel?: (cancel: () => void) => void,
): Promise<T> => {
  const ticket = crypto.randomUUID();
  const listener: HostListener = (_, about: string, loaded: number, total: number) => {
    if (about === ticket) onProgress?.(loaded, total);
  };
  if (onProgress) on(TRANSFER_PROGRESS, listener);
  try {
    const running = run(ticket);
    // Behind the request, so that whoever cancels at once finds something to cancel.
    onCancel?.(() => post(CANCEL_DOWNLOAD, ticket));
    return await running;
  } finally {
    off(TRANSFER_PROGRESS, listener);
  }
};
