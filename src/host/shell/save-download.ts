import type { BrowserConnection } from './browser-connection';

const FAILURES = 'Download.InterruptedReason';

/** A save that finds no room ends like one that the user cancels; only the browser's own count tells them apart. */
const countFailures = async (connection: BrowserConnection): Promise<number> => {
  const { histograms } = await connection.send<{ histograms: { name: string; count: number }[] }>(
    'Browser.getHistograms',
    { query: FAILURES },
  );
  return histograms.find(({ name }) => name === FAILURES)?.count ?? 0;
};

/**
 * Has the browser ask where to save what an address answers. Gives the chosen path when all is written there, nothing
 * when the user cancels, and fails when it can't be written.
 */
export const saveDownload = async (
  connection: BrowserConnection,
  address: string,
  begin: () => Promise<unknown>,
): Promise<string | undefined> => {
  const failuresBefore = await countFailures(connection);
  const stops: (() => void)[] = [];
  const ended = new Promise<{ state: string; filePath?: string }>(resolve => {
    let download: string | undefined;
    stops.push(
      connection.on('Browser.downloadWillBegin', ({ guid, url }) => {
        if (url === address) download = guid;
      }),
      connection.on('Browser.downloadProgress', progress => {
        if (progress.guid === download && progress.state !== 'inProgress') resolve(progress);
      }),
    );
  });
  try {
    await begin();
    const { state, filePath } = await ended;
    if (state === 'completed') return filePath;
    if ((await countFailures(connection)) === failuresBefore) return undefined;
    throw new Error('The file could not be written.');
  } finally {
    stops.forEach(stop => stop());
  }
};
