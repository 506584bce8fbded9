import { readServiceSettings } from '../online/service-settings';
import { paths } from '../paths';
import { createErrorClient } from './error-client';
import { uploadCrashDumps } from './crash-dumps';

type Core = typeof import('@sentry/core');
export type ReportedUser = Parameters<Core['setUser']>[0];
type SpanOptions = Parameters<Core['startInactiveSpan']>[0];

/** What callers need of a trace span. Without a service that takes reports it does nothing. */
export interface HostSpan {
  setAttribute(name: string, value: string | number | boolean): unknown;
  end(): void;
}

const silentSpan: HostSpan = { setAttribute: () => {}, end: () => {} };

let core: Core | undefined;
let rootSpan: ReturnType<Core['startInactiveSpan']> | undefined;

/** Reporting never fails its callers. */
const quietly = <T>(report: (core: Core) => T): T | undefined => {
  try {
    return core && report(core);
  } catch {
    return undefined;
  }
};

/** Starts reports of errors, traces and crashes, if the settings name a service for them. */
export const startReporting = async (): Promise<void> => {
  const { errorReports } = readServiceSettings(paths.data);
  if (!errorReports?.address) return;
  try {
    core = await createErrorClient(errorReports);
    rootSpan = core.startInactiveSpan({ name: 'app:main:events' });
    process.on('uncaughtException', reportError).on('unhandledRejection', reportError);
  } catch (error) {
    return console.warn('=> no error reports', error);
  }
  uploadCrashDumps(errorReports).catch(error => console.warn('=> crash dumps stay here', error));
};

export const reportError = (error: unknown): void => void quietly(({ captureException }) => captureException(error));

/** Something that went wrong without an error to throw. */
export const reportProblem = (message: string, extra: Record<string, unknown>): void =>
  void quietly(({ captureMessage }) => captureMessage(message, { level: 'error', extra }));

/** Always hangs below the run's root span. */
export const startChildSpan = (options: SpanOptions): HostSpan =>
  quietly(({ startInactiveSpan }) => startInactiveSpan({ ...options, parentSpan: rootSpan })) ?? silentSpan;

export const setSentryTags = (tags: Record<string, string | undefined>): void =>
  void quietly(({ setTags }) => setTags(tags));

export const setSentryUser = (user: ReportedUser): void => void quietly(({ setUser }) => setUser(user));

/** Ends the root span and gives the last reports a moment. */
export const finishReporting = async (): Promise<void> => {
  rootSpan?.end();
  await quietly(({ flush }) => flush(1000));
};
