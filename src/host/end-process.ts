/** How long the last settings may take on their way to the disk, in milliseconds. */
const PATIENCE = 10_000;

/**
 * Ends this process when all is written, and also when the disk never answers: it would stay without a window, and let
 * nobody start the application again. `last` runs just before.
 */
export async function endProcess(
  code: number,
  written: Promise<unknown>,
  last: () => unknown,
  self: Pick<NodeJS.Process, 'exit' | 'kill' | 'pid'> = process,
): Promise<void> {
  const done = () => true;
  const late = new Promise<boolean>(settle => setTimeout(settle, PATIENCE, false));
  const isWritten = await Promise.race([written.then(done, done), late]);
  await last();
  // An orderly end would wait for each thread that waits for the disk.
  if (!isWritten) self.kill(self.pid, 'SIGKILL');
  else self.exit(code);
}
