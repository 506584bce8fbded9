import type { BrowserConnection } from './browser-connection';

export interface FrameProcess {
  /** Names the frame to the browser. */
  target: string;
  url: string;
  pid: number;
}

interface TraceEvent {
  name: string;
  args: { data?: { frames?: { frame: string; url: string; processId: number }[] } };
}

/** Only the start of a trace tells which process shows which frame, so a very short one is taken. */
export const readFrameProcesses = async (connection: BrowserConnection, session: string): Promise<FrameProcess[]> => {
  const events: TraceEvent[] = [];
  const stops: (() => void)[] = [];
  const complete = new Promise<void>(resolve => {
    stops.push(
      connection.on('Tracing.dataCollected', ({ value }) => events.push(...value)),
      connection.on('Tracing.tracingComplete', () => resolve()),
    );
  });
  try {
    const traceConfig = { includedCategories: ['disabled-by-default-devtools.timeline'], excludedCategories: ['*'] };
    await connection.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig }, session);
    await connection.send('Tracing.end', {}, session);
    await complete;
  } finally {
    stops.forEach(stop => stop());
  }
  const frames = events.find(({ name }) => name === 'TracingStartedInBrowser')?.args.data?.frames ?? [];
  return frames.map(({ frame, url, processId }) => ({ target: frame, url, pid: processId }));
};
